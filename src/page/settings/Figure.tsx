/** A number that a panel is about, under its name. */
export function Figure(props: { label: string; value: string | number }) {
  return (
    <div class="settings-figure">
      <span>{props.label}</span>
      <strong>{props.value}</strong>
    </div>
  );
}
