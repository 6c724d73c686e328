import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

/*
 * What each folder may import stands in ARCHITECTURE.md, and only there: "records, time", "all above but sync" or
 * "everything". The phone itself is open to all of them.
 */
const architecture = readFileSync('ARCHITECTURE.md', 'utf8');
const rooms: { readonly folder: string; readonly allowed: ReadonlySet<string> }[] = [];
for (const line of architecture.split('\n')) {
  const [, folders = '', , column = ''] = line.split('|');
  const names = [...folders.matchAll(/`([\w/]+)\/`/g)].map(([, name]) => name as string);
  const above = rooms.map(({ folder }) => folder);
  const [first = '', but = ''] = column.split(' but ');
  const named = (words: string) => words.split(/\W+/).map((word) => `src/${word}`);
  const allowed = new Set(['src/platform', ...(first.includes('all above') ? above : named(first))]);
  for (const name of named(but)) allowed.delete(name);
  if (!first.includes('everything')) for (const folder of names) rooms.push({ folder, allowed });
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts'))
    .map((name) => join(folder, name).replaceAll('\\', '/'));

const importsOf = (file: string) =>
  [...readFileSync(file, 'utf8').matchAll(/(?:\bfrom|\bimport) ?\(?'([^']+)'/g)].map(([, path = '']) =>
    path.startsWith('.') ? join(dirname(file), path).replaceAll('\\', '/') : path,
  );

test('every folder has its place in the architecture', () => {
  const folders = readdirSync('src').map((name) => `src/${name}`);
  expect(folders.filter((folder) => !architecture.includes(`\`${folder}/\``))).toEqual([]);
});

test.each(rooms)('$folder imports only what it may', ({ folder, allowed }) => {
  const isForeign = (path: string) =>
    /^(src|server|tests)\//.test(path)
      ? !path.startsWith(`${folder}/`) && !allowed.has(path.split('/').slice(0, 2).join('/'))
      : path.includes('capacitor') && folder !== 'src/platform';
  const foreign = filesIn(folder).flatMap((file) =>
    importsOf(file)
      .filter(isForeign)
      .map((path) => `${file} imports ${path}`),
  );
  expect(foreign).toEqual([]);
});

test('a page names another page, it does not import it', () => {
  const pages = importsOf('src/app/pages.ts').filter((path) => path.startsWith('src/pages/'));
  const found = filesIn('src/pages').flatMap((file) =>
    importsOf(file)
      .filter((path) => pages.includes(path))
      .map((path) => `${file} imports ${path}`),
  );
  expect(found).toEqual([]);
});

test('no file needs itself by way of others', () => {
  const left = new Map(filesIn('src').map((file) => [file, importsOf(file)]));
  for (let before = 0; before !== left.size; ) {
    before = left.size;
    // What imports none of the others, or is imported by none, is part of no circle.
    for (const [file, imports] of left) if (!imports.some((path) => left.has(path))) left.delete(file);
    const imported = new Set([...left.values()].flat());
    for (const file of left.keys()) if (!imported.has(file)) left.delete(file);
  }
  expect([...left.keys()]).toEqual([]);
});
