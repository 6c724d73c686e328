import { writesDecimalComma } from '../../platform/device.ts';

/** With a point, and the thousands apart or not. */
const plainNumber = /^[+-]?(\d+|[1-9]\d{0,2}([,\s])\d{3}(\2\d{3})*)?(\.\d*)?$/;
const endsWithComma = /^[^,]*,\d*$/;

/**
 * What a driver means by a text: "1,250.50" is a number, "1,5" is one only where the phone writes it so. There a point is
 * a decimal sign as well, as the boxes themselves write it. `NaN` if it is none, `null` if it is blank.
 */
export function readNumber(text: string): number | null {
  let digits = text.trim();
  if (digits === '') return null;
  if (writesDecimalComma() && endsWithComma.test(digits)) {
    digits = digits.replace(/[.,]/g, (sign) => (sign === ',' ? '.' : ','));
  }
  const isNumber = plainNumber.test(digits) && /\d/.test(digits);
  return isNumber ? Number(digits.replace(/[,\s]/g, '')) : Number.NaN;
}
