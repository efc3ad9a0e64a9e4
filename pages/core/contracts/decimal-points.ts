/** A decimal number without rounding: `digits` divided by ten to the power of `scale`. */
interface Decimal {
  digits: bigint;
  scale: number;
}

/** Digits with an optional fraction: no sign, no exponent, no point at either end. */
function isDecimalText(value: unknown): value is string {
  return typeof value === 'string' && /^\d+(\.\d+)?$/.test(value);
}

/** An amount of points as the service states it: a number or a decimal text, never below 0. */
export function isPointAmount(value: unknown): value is number | string {
  return isDecimalText(value) || (typeof value === 'number' && Number.isFinite(value) && value >= 0);
}

/** Whether two amounts have the same value, however they are written: 5, "5" and "5.00" do. */
export function samePoints(one: unknown, other: unknown): boolean {
  if (!isPointAmount(one) || !isPointAmount(other)) return false;
  const [left, right] = [decimalOf(one), decimalOf(other)];
  return left.digits * tenTo(right.scale) === right.digits * tenTo(left.scale);
}

/** The shortest decimal text of a number from 0 up, never with an exponent. */
export function decimalText(value: number): string {
  const { digits, scale } = decimalOf(value);
  return placePoint(digits, scale);
}

/**
 * The product of two numbers with at most two decimals, worked out on their decimal digits so that no binary
 * fraction shifts a hundredth; exactly one half goes to the even neighbour. Nothing for a negative or endless number.
 */
export function decimalPointsProduct(one: number, other: number): string | undefined {
  if (!isPointAmount(one) || !isPointAmount(other)) return undefined;
  const [left, right] = [decimalOf(one), decimalOf(other)];
  const hundredths = toHundredths({ digits: left.digits * right.digits, scale: left.scale + right.scale });
  return placePoint(hundredths, 2).replace(/\.?0+$/, '');
}

function decimalOf(value: number | string): Decimal {
  const [mantissa = '', exponent = '0'] = String(value).split('e');
  const [whole = '', fraction = ''] = mantissa.split('.');
  const digits = BigInt(whole + fraction);
  const scale = fraction.length - Number(exponent);
  return scale < 0 ? { digits: digits * tenTo(-scale), scale: 0 } : { digits, scale };
}

function toHundredths({ digits, scale }: Decimal): bigint {
  if (scale <= 2) return digits * tenTo(2 - scale);
  const divisor = tenTo(scale - 2);
  const kept = digits / divisor;
  const twiceTheRest = (digits % divisor) * 2n;
  const up = twiceTheRest > divisor || (twiceTheRest === divisor && kept % 2n === 1n);
  return up ? kept + 1n : kept;
}

function placePoint(digits: bigint, scale: number): string {
  const text = digits.toString().padStart(scale + 1, '0');
  return scale === 0 ? text : `${text.slice(0, -scale)}.${text.slice(-scale)}`;
}

function tenTo(power: number): bigint {
  return 10n ** BigInt(power);
}
