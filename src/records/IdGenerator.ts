type Random = () => number;

const hexDigits = (count: number, random: Random) =>
  Array.from({ length: count }, () => Math.floor(random() * 16).toString(16))
    .join('')
    .toUpperCase();

/** Makes the uuids of records that begin on this phone. */
export const IdGenerator = {
  /** A daily log's or event's uuid begins with that of its driver, in a form that is never read back. */
  newId(owner: string | null, random: Random = Math.random): string {
    return owner === null ? this.randomUuid(random) : this.idWith(owner, hexDigits(20, random));
  },

  /** An id of that form with 20 given digits, for what must get the same one wherever it is made. */
  idWith(owner: string, digits: string): string {
    const bytes = new TextEncoder().encode(owner);
    return `${btoa(String.fromCharCode(...bytes)).toUpperCase()}-${digits}`;
  },

  randomUuid(random: Random = Math.random): string {
    const hex = (count: number) => hexDigits(count, random);
    const variant = '89AB'[Math.floor(random() * 4)];
    return `${hex(8)}-${hex(4)}-4${hex(3)}-${variant}${hex(3)}-${hex(12)}`;
  },
};
