// Looks at a film and listens to it, for tests of what is rendered.
import type { Offscreen } from '@quorvane/desktop-platform'
import type { FilmStudio } from '@quorvane/native-runtime'
import sharp from 'sharp'

const ADDRESS = 'quorvane-studio://measure/'
const timeoutMs = 30_000

/** A busy machine tries for five minutes to record an even film. */
export const FILM_PATIENCE_MS = 6 * 60_000

export interface MeasuredFilm {
  seconds: number
  /** From 0, silence, to 1. */
  loudness: number
  pictures: {
    width: number
    height: number
    /** Whether white letters stand on the dark ground of a caption. */
    hasCaption: boolean
    /** How much there is to see: 0 for one plain colour. */
    contrast: number
  }[]
}

export async function measureFilm(
  offscreen: Offscreen,
  films: FilmStudio,
  film: Blob,
  atSeconds: number[],
): Promise<MeasuredFilm> {
  return { ...(await lookAtFilm(films, film, atSeconds)), loudness: await loudnessOf(offscreen, film) }
}

/** One without sound, too. */
export async function lookAtFilm(
  films: FilmStudio,
  film: Blob,
  atSeconds: number[],
): Promise<Pick<MeasuredFilm, 'seconds' | 'pictures'>> {
  const { signal } = new AbortController()
  const read = async () => ({ body: film.stream(), type: film.type })
  const seen = (await films.stills('film', atSeconds, { read, signal })) as {
    durationSeconds: number
    pictures: { jpeg: string }[]
  }
  return {
    seconds: seen.durationSeconds,
    pictures: await Promise.all(seen.pictures.map(({ jpeg }) => lookAt(Buffer.from(jpeg, 'base64')))),
  }
}

async function loudnessOf(offscreen: Offscreen, film: Blob): Promise<number> {
  const page = await offscreen.open({
    width: 100,
    height: 100,
    scale: 1,
    onRequest: async () => new Response(film.stream(), { headers: { 'content-type': film.type } }),
  })
  try {
    await page.load('<p>', { url: ADDRESS, timeoutMs })
    return await page.evaluate<number>(
      `fetch('film').then(answer => answer.arrayBuffer())
        .then(bytes => new OfflineAudioContext(1, 1, 48000).decodeAudioData(bytes))
        .then(sound => Math.sqrt(sound.getChannelData(0).reduce((all, one) => all + one * one, 0) / sound.length))`,
      { timeoutMs },
    )
  } finally {
    await page.close()
  }
}

async function lookAt(jpeg: Buffer): Promise<MeasuredFilm['pictures'][number]> {
  const { width, height } = await sharp(jpeg).metadata()
  const { channels } = await sharp(jpeg).stats()
  // A caption of one line stands there in every format.
  const place = {
    left: Math.round(width * 0.08),
    top: Math.round(height * 0.89),
    width: Math.round(width * 0.84),
    height: Math.round(height * 0.025),
  }
  const ground = await sharp(jpeg).extract(place).greyscale().raw().toBuffer()
  const share = (holds: (value: number) => boolean) => ground.filter(holds).length / ground.length
  return {
    width,
    height,
    hasCaption: share(value => value > 170) > 0.02 && share(value => value < 90) > 0.4,
    contrast: Math.max(...channels.map(({ stdev }) => stdev)),
  }
}
