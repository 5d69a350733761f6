/** The status colours of chips, dots and rows: good, attention, critical, muted, dimmed. */
export const TONES = ['ok', 'amb', 'crit', 'mut', 'dim'] as const
export type Tone = (typeof TONES)[number]
