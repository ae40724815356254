/** The screens that code and style sheets tell apart; a sheet says "@media (--phone)". */
export const SCREENS = {
  /** What stands side by side elsewhere stands one below the other. */
  narrow: '(max-width: 768px)',
  wide: '(min-width: 769px)',
  /** There is room for one thing at a time. On its side, a phone is as wide as a tablet. */
  phone: '(max-width: 768px), (max-height: 500px)',
  'upright-phone': '(max-width: 500px)',
  'lying-phone': '(min-width: 501px) and (max-height: 500px)',
};
