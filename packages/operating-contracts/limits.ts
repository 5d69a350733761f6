/** What one read of company data may cost. */
export const OPERATING_LIMITS = Object.freeze({
  queryMs: 10_000,
  lockMs: 2000,
  concurrency: 2,
  rows: 5000,
  resultBytes: 4 * 1024 ** 2,
  requestBytes: 64 * 1024,
  datasetTtlSeconds: 900,
  sampleRows: 100,
  sampleBytes: 32 * 1024,
})
