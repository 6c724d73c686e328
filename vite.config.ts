import { defineConfig, type Plugin } from 'vite';

/** Ionic's components carry the styles of two looks, of which the app has the first. A phone need not read the other. */
const oneLook: Plugin = {
  name: 'one-look',
  apply: 'build',
  transform: {
    filter: { id: /@ionic\/core\/components\// },
    handler: (code) => code.replace(/(return\{ios:.*),md:(["'`]).*?\2(?=\}\})/s, '$1'),
  },
};

export default defineConfig({
  // The phone opens the app from files.
  base: './',
  plugins: [oneLook],
  build: { target: 'es2022', emptyOutDir: true, chunkSizeWarningLimit: 1000 },
  // What the app needs at its start is one file: a slow phone takes longer over fifty.
  environments: {
    client: {
      build: {
        rolldownOptions: {
          output: { codeSplitting: { groups: [{ name: 'start', tags: ['$initial'] }] } },
        },
      },
    },
  },
  // Tests have settings of their own.
  ...(process.env.BUILD_FOLDER && { envDir: false }),
});
