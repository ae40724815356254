const MAX_CARDS = 2000;

const orders = new Map<string, readonly string[]>();

/** The options of a card in an order of chance, which stays as long as the page: in the quiz, and when the card comes back. */
export function shuffledOptions(cardId: number, options: readonly string[]): readonly string[] {
  if (options.length < 2) return options;
  const key = [cardId, ...options].join('\0');
  const known = orders.get(key);
  if (known) return known;

  const order = [...options];
  for (let last = order.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1));
    [order[last], order[other]] = [order[other]!, order[last]!];
  }
  if (orders.size > MAX_CARDS) orders.clear();
  orders.set(key, order);
  return order;
}
