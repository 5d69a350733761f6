// Times of day as records keep them: HH:MM, so that the order of the texts is the order of the times.

const two = (number: number) => String(number).padStart(2, '0')

export const QUARTER_HOURS = Array.from(
  { length: 96 },
  (_, at) => `${two(Math.floor(at / 4))}:${two((at % 4) * 15)}`,
)

export function formatClock(time: string): string {
  const hour = Number(time.slice(0, 2))
  return `${hour % 12 || 12}:${time.slice(3)} ${hour < 12 ? 'AM' : 'PM'}`
}

export const clockTime = (hour: number, minute: number) => `${two(hour)}:${two(minute)}`
