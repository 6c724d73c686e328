import { isBlank } from '../../records/index.ts';
import { joined } from '../../records/texts.ts';

// Names as the head of a day lists them: "4711, 4712". One may hold commas itself, so it is found and taken out whole.

/** One by one: other phones may have listed them in another order. */
export const namesIn = (list: string | null): string[] => (list ?? '').split(', ').filter(Boolean);

const asPart = (names: string | null) => `, ${names ?? ''}, `;

const isListed = (name: string | null, list: string | null) => asPart(list).includes(asPart(name));

export function without(list: string | null, names: readonly (string | null)[]): string {
  let left = asPart(list);
  const longestFirst = names
    .filter((name) => !isBlank(name))
    .sort((a, b) => asPart(b).length - asPart(a).length);
  for (const name of longestFirst) {
    while (left.includes(asPart(name))) left = left.replace(asPart(name), () => ', ');
  }
  return left.slice(2, -2);
}

/** What stands in any of several lists. */
export const allListed = (lists: readonly (string | null)[]): string =>
  lists.reduce<string>((all, list) => {
    const others = namesIn(list).filter((name) => !isListed(name, all));
    return joined(', ', all, ...others);
  }, '');
