export function formatDurationMs(milliseconds: number): string {
  if (milliseconds < 60_000) return `${(milliseconds / 1000).toFixed(1)}s`
  const all = Math.round(milliseconds / 1000)
  const minutes = Math.floor(all / 60)
  const seconds = all % 60
  return minutes < 60
    ? `${minutes}m ${seconds}s`
    : `${Math.floor(minutes / 60)}h ${minutes % 60}m ${seconds}s`
}

/** Messages of a time when each turn named its price. */
export const withoutLegacyCost = (content: string) => content.replace(/ · \$\d+\.\d{2}$/, '')
