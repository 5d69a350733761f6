import { stat } from 'node:fs/promises'
import { Refusal } from '../../refusal.ts'
import { sendFile } from '../outside/send-file.ts'
import { readZernio, type ZernioAccess } from './ask-zernio.ts'

/** Networks tell a file's kind by its name. */
const ENDINGS: Record<string, string> = { 'image/jpeg': 'jpg', 'video/quicktime': 'mov' }
const named = (name: string, type: string) =>
  /\.\w{3,4}$/.test(name) ? name : `${name}.${ENDINGS[type] ?? type.split('/')[1]}`

/** Gives a file to the service, and answers the address under which networks fetch it. Nobody sees it by that. */
export async function uploadFile(
  access: ZernioAccess,
  { path, name, type }: { path: string; name: string; type: string },
): Promise<string> {
  const failed = new Refusal('BAD_REQUEST', `“${name}” could not be uploaded. Try again.`)
  const { size } = await stat(path).catch(() => {
    throw failed
  })
  const { uploadUrl, publicUrl } = await readZernio(
    access,
    (zernio, attempt) =>
      zernio.media.getMediaPresignedUrl({
        ...attempt,
        body: { filename: named(name, type), contentType: type as 'image/png', size },
      }),
    answer => ({ uploadUrl: new URL(answer.uploadUrl!).href, publicUrl: new URL(answer.publicUrl!).href }),
  )
  if (!(await sendFile(uploadUrl, { path, type }))) throw failed
  return publicUrl
}
