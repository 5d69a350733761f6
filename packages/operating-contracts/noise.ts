/** Binary fractions and long sums leave noise behind the digits that anybody counts: 1.1 + 2.2 is 3.3000000000000003. */
export const withoutNoise = (value: number): number =>
  Number.isInteger(value) ? value : Number(value.toPrecision(12))
