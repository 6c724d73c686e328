export * from './calls.ts';
export { decodeMessages, decodeValue, type Received } from './decode.ts';
export { encodeMessage, encodeValue } from './encode.ts';
export { fits } from './fits.ts';
export * from './payloads.ts';
export * from './protocol.ts';
export * from './ServerError.ts';
export * from './Typed.ts';
