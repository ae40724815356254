/** What LaTeX commands and scripts look like as plain Unicode text. */

/** A table written as alternating names and texts, which reads better than a thousand quotes. */
function table(pairs: string): Map<string, string> {
  const words = pairs.trim().split(/\s+/);
  const map = new Map<string, string>();
  for (let i = 0; i < words.length; i += 2) map.set(words[i]!, words[i + 1]!);
  return map;
}

const names = (list: string) => new Set(list.trim().split(/\s+/));

export const SUPERSCRIPT_MAP = table(`
  0 ⁰ 1 ¹ 2 ² 3 ³ 4 ⁴ 5 ⁵ 6 ⁶ 7 ⁷ 8 ⁸ 9 ⁹ + ⁺ - ⁻ = ⁼ ( ⁽ ) ⁾
  a ᵃ b ᵇ c ᶜ d ᵈ e ᵉ g ᵍ h ʰ i ⁱ j ʲ k ᵏ l ˡ m ᵐ n ⁿ o ᵒ p ᵖ r ʳ s ˢ t ᵗ u ᵘ v ᵛ w ʷ x ˣ y ʸ z ᶻ
  A ᴬ B ᴮ D ᴰ E ᴱ H ᴴ I ᴵ J ᴶ K ᴷ L ᴸ M ᴹ N ᴺ O ᴼ P ᴾ R ᴿ T ᵀ U ᵁ V ⱽ W ᵂ`);

/** Unicode has no subscript b, g and y: beta and gamma look alike. */
export const SUBSCRIPT_MAP = table(`
  0 ₀ 1 ₁ 2 ₂ 3 ₃ 4 ₄ 5 ₅ 6 ₆ 7 ₇ 8 ₈ 9 ₉ + ₊ - ₋ = ₌ ( ₍ ) ₎
  a ₐ e ₑ h ₕ i ᵢ j ⱼ k ₖ l ₗ m ₘ n ₙ o ₒ p ₚ r ᵣ s ₛ t ₜ u ᵤ v ᵥ x ₓ b ᵦ g ᵧ y ᵧ`);

/** One-character commands; any other one stands for its own character. */
export const LATEX_CHAR_COMMANDS = new Map([
  ...[' ', ',', ';', ':', '.', '>', '\\'].map((char): [string, string] => [char, ' ']),
  ['!', ''],
  ['|', '∣'],
]);

export const LATEX_IGNORED_COMMANDS = names(`
  left right big Big bigg Bigg bigl bigr bigm Bigl Bigr Bigm biggm biggl Biggl Biggm
  mathopen mathclose mathrel mathbin displaystyle textstyle scriptstyle limits nolimits nonumber notag
  centering relax`);

export const LATEX_SPACE_COMMANDS = names('quad qquad hfill thinspace negthinspace enspace');

export const LATEX_SKIPPED_ARGUMENT_COMMANDS = names('begin end cline multicolumn tag');

export const LATEX_FRACTION_COMMANDS = names('frac dfrac tfrac cfrac');

export const LATEX_DOUBLE_STRUCK_COMMANDS = names('mathbb Bbb mathbbm');

export const LATEX_TEXT_COMMANDS = names(`
  text textrm textbf textit textsf mathtt mathrm mathbf mathit mathsf mathcal mathfrak boldsymbol bm emph mbox
  operatorname mathop hbox`);

/** A space after these stays, so that "sin x" does not become "sinx". */
export const LATEX_FUNCTION_NAMES = names('lim max min log ln exp sin cos tan gcd lcm');

export const LATEX_SYMBOLS = table(`
  alpha α beta β gamma γ Gamma Γ delta δ Delta Δ epsilon ε varepsilon ε zeta ζ eta η theta θ Theta Θ vartheta ϑ
  iota ι kappa κ lambda λ Lambda Λ mu μ nu ν xi ξ Xi Ξ pi π Pi Π rho ρ sigma σ Sigma Σ tau τ upsilon υ Upsilon Υ
  phi φ Phi Φ varphi φ chi χ psi ψ Psi Ψ omega ω Omega Ω
  equiv ≡ neq ≠ ne ≠ doteq ≐ approx ≈ cong ≅ sim ∼ simeq ≃ propto ∝ leq ≤ le ≤ geq ≥ ge ≥ ll ≪ gg ≫
  pm ± mp ∓ times × div ÷ cdot · ast ∗ star ⋆ circ ∘ bullet ∙ oplus ⊕ otimes ⊗
  cap ∩ cup ∪ in ∈ notin ∉ ni ∋ subset ⊂ subseteq ⊆ supset ⊃ supseteq ⊇ setminus ∖ emptyset ∅ varnothing ∅
  forall ∀ exists ∃ nexists ∄ neg ¬ lnot ¬ land ∧ wedge ∧ lor ∨ vee ∨
  to → rightarrow → Rightarrow ⇒ implies ⟹ leftarrow ← Leftarrow ⇐ leftrightarrow ↔ Leftrightarrow ⇔ iff ⟺
  mapsto ↦ longrightarrow ⟶ twoheadrightarrow ↠ therefore ∴ because ∵
  infty ∞ partial ∂ nabla ∇ sum ∑ prod ∏ int ∫ oint ∮
  lim lim max max min min log log ln ln exp exp sin sin cos cos tan tan gcd gcd lcm lcm
  deg ° angle ∠ triangle △ square □ parallel ∥ mid ∣ nmid ∤ perp ⊥
  lfloor ⌊ rfloor ⌋ lceil ⌈ rceil ⌉ langle ⟨ rangle ⟩ prime ′ hbar ℏ ell ℓ Re ℜ Im ℑ aleph ℵ wp ℘
  ldots … dots … dotsb … cdots ⋯ vdots ⋮ ddots ⋱`);

/** The double-struck capitals that Unicode had before the rest of the alphabet. */
export const EARLY_DOUBLE_STRUCK = table('C ℂ H ℍ N ℕ P ℙ Q ℚ R ℝ Z ℤ');
