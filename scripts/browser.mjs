import { spawnSync } from 'node:child_process';
import { delimiter, join } from 'node:path';
import { chromium } from '@playwright/test';
import { run } from './install.mjs';

// The first one draws no window around each page. The others need twice the processor time for the same tests.
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'msedge',
];

/** A browser is there only if it starts: some systems keep a placeholder under its name. */
const starts = (path) => spawnSync(path, ['--version'], { timeout: 20_000 }).status === 0;

/** The browser of the setting CHROMIUM_PATH, on PATH or from an earlier download; `null` if there is none. */
export function findBrowser() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  const folders = (process.env.PATH ?? '').split(delimiter);
  const onPath = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...onPath, chromium.executablePath()].find(starts) ?? null;
}

const packageManagers = [
  [
    'apt-get',
    ['update'],
    ['satisfy', '--yes', '--no-install-recommends', 'chromium-headless-shell | chromium'],
  ],
  ['dnf', ['install', '--assumeyes', 'chromium']],
  ['apk', ['add', 'chromium']],
  ['pacman', ['--sync', '--refresh', '--noconfirm', 'chromium']],
];

/** Tries the system's package manager where it asks for no password, then Playwright's own download. */
export function installBrowser() {
  if (process.getuid?.() === 0) {
    const manager = packageManagers.find(([command]) => starts(command));
    manager?.slice(1).every((args) => run(manager[0], args));
  }
  if (!findBrowser()) run('npx', ['playwright', 'install', 'chromium']);
  const browser = findBrowser();
  if (browser) return browser;
  console.error('No Chromium could be installed. Install one, or name its file in CHROMIUM_PATH.');
  process.exit(1);
}
