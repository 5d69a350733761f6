interface Film {
  seconds: number
  /** Whether there is something to see. */
  hasPicture: boolean
}

/**
 * Measures a file with moving pictures or sound by where its last picture or sound ends. What its head says of itself is
 * the length of the first piece alone in films that a browser recorded, or nothing.
 */
export async function lookAtFilm(path: string): Promise<Film> {
  // Loaded at its first use: few uploads are films.
  const { ALL_FORMATS, FilePathSource, Input } = await import('mediabunny')
  const input = new Input({ source: new FilePathSource(path), formats: ALL_FORMATS })
  try {
    return {
      seconds: await input.computeDuration(),
      hasPicture: (await input.getPrimaryVideoTrack()) !== null,
    }
  } finally {
    input.dispose()
  }
}
