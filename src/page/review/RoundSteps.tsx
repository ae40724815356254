interface RoundStepsProps {
  round: { index: () => number; moveTo: (index: number) => void };
  isLast: boolean;
  /** What the round is made of, with its measure word. */
  unit: string;
  /** What is still there when the learner comes back. */
  kept: string;
  onNext: () => void;
}

/** The way to the neighbours of what is being reviewed. */
export function RoundSteps(props: RoundStepsProps) {
  const { round } = props;
  return (
    <nav class="round-steps">
      <button
        type="button"
        class="btn btn-ghost"
        title={`回看上一${props.unit}（${props.kept}）`}
        disabled={round.index() === 0}
        onClick={() => round.moveTo(round.index() - 1)}
      >
        ← 上一{props.unit}
      </button>
      <button
        type="button"
        class="btn btn-ghost"
        title={`查看下一${props.unit}（${props.kept}）`}
        disabled={props.isLast}
        onClick={() => props.onNext()}
      >
        下一{props.unit} →
      </button>
    </nav>
  );
}
