import { join } from 'node:path';
import { installPackages, run } from './install.mjs';
import { completeSettings } from './settings.mjs';

// The tests build and serve their own copy beside a running app.
const folder = process.env.BUILD_FOLDER ?? 'dist';
const port = process.env.PORT ?? '8080';
const app = join(folder, 'app');
const server = join(folder, 'server');

installPackages();
completeSettings();
const quiet = ['--logLevel', 'warn'];
if (!run('npx', ['vite', 'build', '--outDir', app, ...quiet])) process.exit(1);
if (!run('npx', ['vite', 'build', '--ssr', 'server/main.ts', '--outDir', server, ...quiet])) process.exit(1);
// The server finds the app beside itself, in ../app. Beside a running app, it starts with data of its own.
const data = process.env.BUILD_FOLDER && { DATA_FOLDER: join(folder, 'data') };
run(process.execPath, [join(server, 'main.js'), '--seed'], { PORT: port, ...data });
