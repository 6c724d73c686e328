import { classOf, type RecordBase } from './record.ts';

/**
 * Compares what is stored of two records. What only travels, such as the defects inside an inspection, does not count,
 * and neither do the fields named in `except`.
 */
export const haveSameState = (a: RecordBase, b: RecordBase, except: readonly string[] = []): boolean =>
  classOf(a) === classOf(b) &&
  classOf(a).fields.every(
    ({ name, storeName }) =>
      storeName === null || except.includes(name) || Reflect.get(a, name) === Reflect.get(b, name),
  );
