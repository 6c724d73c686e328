/** Whether nothing is left between control characters and blanks; other white space counts as text. */
export const isBlank = (text: string | null) => text === null || /^[\0-\x20]*$/.test(text);

/** "Off Duty" for "OffDuty": the name of a constant or type as words. */
export function toDisplayWords(name: string): string;
export function toDisplayWords(name: string | null): string | null;
export function toDisplayWords(name: string | null) {
  if (name === null) return null;
  return name
    .replace(/([^A-Z _])([A-Z])/g, '$1 $2')
    .replaceAll('_', ' ')
    .replace(/(?:^| )[^ ]/g, (start) => start.toUpperCase());
}

/** "No Records", "1 Record", "5 Records" */
export const countText = (count: number, none: string, one: string, many: string) =>
  count === 0 ? none : count === 1 ? one : `${count} ${many}`;

/** Absent and blank parts leave no trace. */
export const joined = (separator: string, ...parts: (string | null)[]) =>
  parts.filter((part) => !isBlank(part)).join(separator);

/** "Ann Miller" */
export const fullName = (first: string | null, last: string | null) => joined(' ', first, last);

/** "Dallas, TX" */
export const placeText = ({ city, state }: { city: string | null; state: string | null }) =>
  joined(', ', city, state);

/** A distance or odometer reading; one that was converted has no end of decimals. */
export const shownNumber = (value: number | null): string =>
  value === null ? '' : String(Math.round(value * 100) / 100);

/** "Mi:" or "Km:", as the labels of distances end on logs. */
export const distanceLabel = (units: string | null) => (units === 'MILE' ? 'Mi:' : 'Km:');

/** An amount with two decimals: "12.50", ".75". */
export const twoDecimals = (amount: number) => amount.toFixed(2).replace(/^(-?)0\./, '$1.');

/** Orders names and numbers as a person looks them up: "2" before "10", "adams" beside "Adams". */
export const compareNames = new Intl.Collator(undefined, { numeric: true }).compare;
