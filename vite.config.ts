import { defineConfig } from 'vite';

const folder = process.env.BUILD_FOLDER;

export default defineConfig({
  // The phone opens the app from files.
  base: './',
  build: { target: 'es2022', emptyOutDir: true, chunkSizeWarningLimit: 1000 },
  // Found late, a package makes the development server reload the page, in the middle of a test.
  optimizeDeps: { entries: ['src/**/*.ts', '!**/*.test.ts'] },
  // For tests: a cache of their own, and no reload when somebody saves a file meanwhile.
  ...(folder && { cacheDir: `${folder}/packages`, envDir: false, server: { hmr: false, watch: null } }),
});
