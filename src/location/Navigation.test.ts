/*
 * Checks the two ways to lead a driver to a destination: the navigation plugin if the shell has
 * one, else a web page. The globals `window` and `launchnavigator` are stubbed for each test and
 * removed afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NavigatorPlugin } from '../platform/shellPlugins.ts';

// A static import would run before this line, so the module is imported dynamically once the
// address is in place.
vi.stubEnv('VITE_DIRECTIONS_ADDRESS', 'https://maps.example.com/directions');
const { navigate } = await import('./Navigation.ts');

const open = vi.fn();
const plugin = vi.fn<NavigatorPlugin['navigate']>();
beforeEach(() => {
  vi.stubGlobal('window', { open });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

/**
 * Unescaped, "#" would end the query and "&" would start another parameter.
 */
const destination = 'Dock #5 & Yard, 100  Main St, Gatineau, QE';

test('without a navigation app the directions open as a web page that knows the whole destination', () => {
  navigate(destination);
  const [address, target, features] = open.mock.calls[0] ?? [];
  const { searchParams, origin } = new URL(address);
  expect([origin, target, features]).toEqual(['https://maps.example.com', '_blank', 'noopener']);
  expect([...searchParams]).toEqual([
    ['saddr', 'Current Location'],
    ['daddr', destination],
  ]);
});

test('the web page opens only if the navigation app fails', () => {
  vi.stubGlobal('launchnavigator', { navigate: plugin });
  navigate(destination);
  expect(plugin.mock.calls[0]?.slice(0, 2)).toEqual([destination, null]);
  expect(open).not.toHaveBeenCalled();
  // The fourth argument is the failure callback, which falls back to the web page.
  plugin.mock.calls[0]?.[3]('no app');
  expect(open).toHaveBeenCalledTimes(1);
});
