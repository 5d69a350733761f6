interface Film {
  /** Null where the file doesn't tell. */
  seconds: number | null
  /** Whether there is something to see. */
  hasPicture: boolean
}

/** What a file with moving pictures or sound says of itself. */
export async function lookAtFilm(path: string): Promise<Film> {
  // Loaded at its first use: few uploads are films.
  const { parseFile } = await import('music-metadata')
  const { format } = await parseFile(path, { duration: true, skipCovers: true })
  return { seconds: format.duration ?? null, hasPicture: format.hasVideo ?? false }
}
