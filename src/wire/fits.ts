/*
 * Checks a value against a field definition: `fits` settles which type the value or its elements
 * must have, and `isOf` compares one value with it, letting null pass.
 */
import type { ElementType, FieldDefinition, Kind } from '../records/record.ts';

/** Whether a value from outside is what its definition says. It may be missing, and so may the elements of a collection. */
export function fits(
  { kind, enumeration, of }: Pick<FieldDefinition, 'kind' | 'enumeration' | 'of'>,
  value: unknown,
): boolean {
  // For a list or set of a given type this is the type of the elements; a plain kind such as
  // `text` stands for itself.
  const type = enumeration ?? of?.() ?? kind;
  if (value === null || (kind !== 'list' && kind !== 'set')) return isOf(type, value);
  const isCollection = kind === 'set' ? value instanceof Set : Array.isArray(value);
  return isCollection && Array.from(value as Iterable<unknown>).every((element) => isOf(type, element));
}

function isOf(type: ElementType | Kind, value: unknown): boolean {
  if (value === null) return true;
  if (typeof type === 'function') return value instanceof type;
  if (typeof type === 'object') return type.names.includes(value as string);
  switch (type) {
    case 'any':
      return true;
    case 'text':
      return typeof value === 'string';
    case 'boolean':
      return typeof value === 'boolean';
    case 'bytes':
      return value instanceof Uint8Array;
    case 'map':
      return value instanceof Map;
    case 'long':
      return typeof value === 'number' || typeof value === 'bigint';
    // Int, double, instant and date are all held as numbers.
    default:
      return typeof value === 'number';
  }
}
