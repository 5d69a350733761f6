import { keepsSignIn, mayHoldSecrets } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { pageFrom } from '../host-tools/pages.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { type DesignJobRow, handoffOf } from './design-job.ts'
import { shownHandoff } from './handoff.ts'

/** What the designer was given to look at, the product's own code among it. */
const GIVEN = /^(references|\.quorvane)\//

const PRODUCT_FILE = /^references\/repositories\/[^/]+\/(.+)/

export const readDesign = agentTool({
  name: 'read_design',
  description:
    'Look at a design by its id. Alone, the id answers which screens and source files it has; then see one screen, in light and dark, or read one file at a time. What the founder designed alone in the Design screen has no id, and designers can’t open it either: ask for its screens as PNG files, saved there.',
  readOnly: true,
  input: z.object({
    designId: idOf('design_jobs'),
    screen: z.string().optional().describe('The id of a screen, to see it.'),
    file: z.string().optional().describe('The path of a source file, to read it.'),
  }),
  run({ services: { store }, conversation }, { designId, screen, file, offset }) {
    const design = store.get<DesignJobRow>(
      'SELECT * FROM design_jobs WHERE id = ? AND workspace_id = ?',
      designId,
      conversation.workspace_id,
    )
    if (!design) throw notFound('design')
    const { title, status, summary } = design
    const delivered = handoffOf(store, design)
    if (!delivered) throw new Refusal('PRECONDITION_FAILED', 'This design has not been drawn yet.')
    const { screens, screenshots, screenshotsDark, sourceBundle } = shownHandoff.parse(delivered)

    if (screen !== undefined) {
      const shown = screens.find(({ id }) => id === screen)
      const pictures = [screenshots, screenshotsDark].flatMap(set => set.get(screen) ?? [])
      if (!shown || !pictures.length) throw notFound('screen')
      return {
        content: [
          {
            type: 'text',
            text: JSON.stringify({ ...shown, pictures: ['light', 'dark'].slice(0, pictures.length) }),
          },
          ...pictures.map(data => ({ type: 'image', data, mimeType: 'image/webp' })),
        ],
      }
    }

    if (file !== undefined) {
      if (!Object.hasOwn(sourceBundle, file)) throw notFound('file')
      const bytes = Buffer.from(sourceBundle[file]!, 'base64')
      // Older hand-offs brought such files along.
      const own = PRODUCT_FILE.exec(file)?.[1]
      if (own && (mayHoldSecrets(own) || keepsSignIn(own, () => bytes.toString())))
        throw new Refusal('FORBIDDEN', 'This file may hold secrets and stays closed.')
      if (bytes.includes(0)) throw new Refusal('BAD_REQUEST', 'This file holds no text.')
      return { file, ...pageFrom(bytes.toString(), offset) }
    }

    const files = Object.entries(sourceBundle)
      .filter(([path]) => !GIVEN.test(path))
      .map(([path, data]) => ({ path, bytes: Buffer.byteLength(data, 'base64') }))
    return { title, status, summary, screens, files }
  },
})
