import { readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, join, relative, sep } from 'node:path';

const types = new Map(
  Object.entries({
    '.css': 'text/css',
    '.html': 'text/html',
    '.js': 'text/javascript',
    '.json': 'application/json',
    '.png': 'image/png',
    '.svg': 'image/svg+xml',
    '.txt': 'text/plain; charset=utf-8',
    '.woff2': 'font/woff2',
  }),
);

/** The built app. Only files that were there at the start can be asked for, so no address leads out of the folder. */
export class AppFiles {
  readonly #files: ReadonlyMap<string, string>;

  constructor(folder: string) {
    const files = readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name));
    this.#files = new Map(files.map((file) => [`/${relative(folder, file).split(sep).join('/')}`, file]));
  }

  async answer(path: string): Promise<Response> {
    const file = this.#files.get(path === '/' ? '/index.html' : path);
    if (!file) return new Response('There is no such file.', { status: 404 });
    const type = types.get(extname(file)) ?? 'application/octet-stream';
    return new Response(new Uint8Array(await readFile(file)), {
      headers: {
        'Content-Type': type,
        'X-Content-Type-Options': 'nosniff',
        'X-Frame-Options': 'DENY',
        'Cache-Control': 'no-cache',
      },
    });
  }
}
