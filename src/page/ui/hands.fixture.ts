/** For tests: what a person does with a page. */

/** By what it says, or by its tooltip when it shows only an icon. */
export function buttonNamed(name: string): HTMLButtonElement {
  const buttons = [...document.querySelectorAll('button')];
  const found = buttons.find(({ textContent, title }) => (textContent || title) === name);
  if (!found) throw new Error(`No button ${name}`);
  return found;
}

export function typeInto(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  field.value = text;
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
}
