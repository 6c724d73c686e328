import '@ionic/core/css/core.css';
import '@ionic/core/css/normalize.css';
import '@ionic/core/css/structure.css';
import '@ionic/core/css/typography.css';
import '../../src/ui/theme.css';
import '../../src/ui/ionic.ts';

/** Puts up what stands around the pages, with the app's looks. Returns the place for pages. */
export async function showSkeleton(): Promise<HTMLElement> {
  const html = await (await fetch('/index.html')).text();
  document.body.innerHTML = html.slice(html.indexOf('<ion-app>'), html.indexOf('</body>'));
  return document.getElementById('rootPanel') as HTMLElement;
}
