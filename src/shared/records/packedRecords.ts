/**
 * Many records of one kind on their way to a page: the values of each field together, and once alone what is the same in
 * all. Written out one by one they take three times the room, and the page waits for every byte.
 */
export interface PackedRecords<Fields extends object> {
  count: number;
  values: { [Field in keyof Fields]?: Fields[Field][] };
}

export function packRecords<Fields extends object>(records: readonly Fields[]): PackedRecords<Fields> {
  const values: PackedRecords<Fields>['values'] = {};
  for (const field of Object.keys(records[0] ?? {}) as (keyof Fields)[]) {
    const all = records.map((record) => record[field]);
    values[field] = all.every((value) => value === all[0]) ? all.slice(0, 1) : all;
  }
  return { count: records.length, values };
}

export function unpackRecords<Fields extends object>({ count, values }: PackedRecords<Fields>): Fields[] {
  const fields = Object.entries(values) as [keyof Fields, Fields[keyof Fields][]][];
  return Array.from({ length: count }, (_, index) => {
    const record = {} as Fields;
    for (const [field, all] of fields) record[field] = all[all.length === 1 ? 0 : index]!;
    return record;
  });
}
