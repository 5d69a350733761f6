// What a delivered design holds. Devices of any version deliver them: what isn't there is not shown.
import { z } from 'zod'

const pictures = z
  .array(z.object({ screenId: z.string(), mimeType: z.literal('image/webp'), dataBase64: z.string() }))
  .catch([])
  .transform(list => new Map(list.map(picture => [picture.screenId, picture.dataBase64])))

const pixels = z.number().positive().nullable().catch(null)

const sources = z.record(z.string(), z.string())

export const shownHandoff = z.object({
  /** In the order of the project's frames. */
  screens: z
    .array(
      z.object({
        id: z.string(),
        name: z.string(),
        width: pixels,
        height: pixels,
        sourcePath: z.string().nullable().catch(null),
      }),
    )
    .catch([]),
  screenshots: pictures,
  screenshotsDark: pictures,
  /** Its files by their path, in Base64. */
  sourceBundle: z
    .string()
    .transform(text => sources.parse(JSON.parse(text)))
    .catch({}),
})
