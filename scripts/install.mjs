import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';

/** Returns whether the command succeeded. If not, its own output has said why. */
export function run(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, {
    stdio: 'inherit',
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  });
  if (error) console.error(error.message);
  return status === 0;
}

const lockedPackages = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {});

/** Packages come first: everything else that the scripts run is one of them. */
export function installPackages() {
  const installed = lockedPackages('node_modules/.package-lock.json');
  const missing = Object.entries(lockedPackages('package-lock.json')).some(
    ([path, { version, optional }]) =>
      path && !optional && !(existsSync(path) && installed[path]?.version === version),
  );
  if (missing && !run('npm', ['install', '--no-save'])) process.exit(1);
}
