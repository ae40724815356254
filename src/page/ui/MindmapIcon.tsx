/** A root with three branches, drawn like the line icons beside it. */
export function MindmapIcon(props: { size: number }) {
  return (
    <svg
      aria-hidden="true"
      width={props.size}
      height={props.size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      stroke-width="2"
      stroke-linecap="round"
    >
      <circle cx="5" cy="12" r="3" />
      <path d="M8 12h8M8 12c5 0 3-7 8-7M8 12c5 0 3 7 8 7" />
      <circle cx="19" cy="5" r="2" />
      <circle cx="19" cy="12" r="2" />
      <circle cx="19" cy="19" r="2" />
    </svg>
  );
}
