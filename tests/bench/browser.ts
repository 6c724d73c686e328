import { type Browser, chromium, type JSHandle, type Page } from '@playwright/test';
import { createServer, type ViteDevServer } from 'vite';

/** A phone's screen with an empty page that can import the project's modules, for what only a browser can do. */
export class BenchPhone {
  private constructor(
    private readonly server: ViteDevServer,
    private readonly browser: Browser,
    readonly page: Page,
  ) {}

  static async start(): Promise<BenchPhone> {
    const server = await createServer({
      cacheDir: 'dist/bench',
      logLevel: 'warn',
      server: { port: 0, hmr: false, watch: null },
    });
    await server.listen();
    const browser = await chromium.launch({ executablePath: process.env.CHROMIUM_PATH });
    const page = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 3 });
    await page.goto(`${server.resolvedUrls?.local[0]}tests/browser/empty.html`);
    return new BenchPhone(server, browser, page);
  }

  /** Imports a module inside the page. */
  import<Module>(path: string): Promise<JSHandle<Module>> {
    // As text: an import in a function would be rewritten for the benchmark's own side.
    return this.page.evaluateHandle(`import(${JSON.stringify(path)})`) as Promise<JSHandle<Module>>;
  }

  async close(): Promise<void> {
    await this.browser.close();
    await this.server.close();
  }
}
