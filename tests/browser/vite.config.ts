import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { defineConfig, type Plugin } from 'vite';

// The modules that tests import in a page, built: it loads a few dozen files instead of three hundred.

const folder = 'tests/browser';

const tests = readdirSync(folder).filter((name) => name.endsWith('.ts'));
const imported = tests.flatMap((name) => {
  const paths = readFileSync(`${folder}/${name}`, 'utf8').matchAll(/(?<!from )'([./][^']+\.ts)'/g);
  return [...paths].map(([, path = '']) => posix.resolve('/', folder, path).slice(1));
});

const serveAsScripts: Plugin = {
  name: 'serve-as-scripts',
  configurePreviewServer({ middlewares }) {
    middlewares.use(({ url }, response, next) => {
      if (url?.endsWith('.ts')) response.setHeader('Content-Type', 'text/javascript');
      next();
    });
  },
};

export default defineConfig({
  plugins: [serveAsScripts],
  build: {
    outDir: `${process.env.BUILD_FOLDER}/modules`,
    minify: false,
    cssCodeSplit: false,
    rolldownOptions: {
      input: {
        'app.js': 'index.html',
        'empty.js': `${folder}/empty.html`,
        ...Object.fromEntries(imported.map((path) => [path, path])),
      },
      preserveEntrySignatures: 'strict',
      // Each keeps the address of its source.
      output: { entryFileNames: '[name]' },
    },
  },
});
