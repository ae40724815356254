/** Many records of one kind on their way to a page: the names of their fields travel once, not with each of them. */
export interface PackedRecords<Fields extends object> {
  fields: (keyof Fields)[];
  rows: unknown[][];
}

export function packRecords<Fields extends object>(records: readonly Fields[]): PackedRecords<Fields> {
  const fields = Object.keys(records[0] ?? {}) as (keyof Fields)[];
  return { fields, rows: records.map((record) => fields.map((field) => record[field])) };
}

export function unpackRecords<Fields extends object>({ fields, rows }: PackedRecords<Fields>): Fields[] {
  return rows.map((row) => {
    const record = {} as Fields;
    for (let i = 0; i < fields.length; i++) record[fields[i]!] = row[i] as Fields[keyof Fields];
    return record;
  });
}
