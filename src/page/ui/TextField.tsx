import { type JSX, splitProps } from 'solid-js';

interface TextFieldProps extends JSX.InputHTMLAttributes<HTMLInputElement> {
  label: string;
  onText: (text: string) => void;
}

/** One line to fill in, under its label. */
export function TextField(props: TextFieldProps) {
  const [own, input] = splitProps(props, ['label', 'onText']);
  return (
    <label class="form-group">
      <span>{own.label}</span>
      <input
        {...input}
        class="form-input"
        autocomplete="off"
        onInput={(event) => own.onText(event.currentTarget.value)}
      />
    </label>
  );
}
