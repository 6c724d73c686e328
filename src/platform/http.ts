import { CapacitorHttp } from '@capacitor/core';
import { isPhone } from './device.ts';

/** Requests to the operator's server. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;
export const http: Http = (address, request) => fetch(address, request);

/**
 * Asks a service of somebody else for JSON. On a phone the shell asks: such services answer no page that comes from
 * another origin.
 */
export async function getJson(address: string): Promise<unknown> {
  if (isPhone()) {
    const { data, status } = await CapacitorHttp.get({ url: address, responseType: 'json' });
    if (status !== 200) throw new Error(`The service answered ${status}.`);
    return data;
  }
  const response = await fetch(address);
  if (!response.ok) throw new Error(`The service answered ${response.status}.`);
  return response.json();
}
