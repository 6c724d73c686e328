import { CapacitorHttp } from '@capacitor/core';
import { isPhone } from './device.ts';

/** Requests to the operator's server. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;
export const http: Http = (address, request) => fetch(address, request);

/** The whole text of an answer. `heard` is told of each piece: over a slow line they come for minutes. */
export async function readText({ body }: Response, heard: () => void): Promise<string> {
  if (!body) return '';
  // The only way to read a stream that every web view knows.
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    heard();
    text += decoder.decode(value, { stream: true });
  }
}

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
