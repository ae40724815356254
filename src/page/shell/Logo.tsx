/** A centre joined to six nodes; the same drawing as the page's icon. */
export function Logo() {
  return (
    <svg class="logo" aria-hidden="true" viewBox="0 0 24 24">
      <path d="M12 3v18M4.2 7.5l15.6 9M4.2 16.5l15.6-9" />
      <circle class="logo-centre" cx="12" cy="12" r="4" />
      <circle cx="12" cy="3" r="2.2" />
      <circle cx="12" cy="21" r="2.2" />
      <circle cx="4.2" cy="7.5" r="2.2" />
      <circle cx="4.2" cy="16.5" r="2.2" />
      <circle cx="19.8" cy="7.5" r="2.2" />
      <circle cx="19.8" cy="16.5" r="2.2" />
    </svg>
  );
}
