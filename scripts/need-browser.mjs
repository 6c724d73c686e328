// Gets whatever a script lacks that drives a browser, before anything else starts: the packages, then a browser.
import { installPackages } from './install.mjs';

installPackages();
const { findBrowser, installBrowser } = await import('./browser.mjs');
process.env.CHROMIUM_PATH = findBrowser() ?? installBrowser();
