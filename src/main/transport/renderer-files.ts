import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { SchemeRequest } from '@quorvane/desktop-platform'
import { shellCsp } from '../security/shell-policy.ts'
import { blocked, refuse } from './refusals.ts'

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.json': 'application/json',
}

/** The file an address names, or null when it leaves the folder. The address is read as it was written: a
 * parser would fold ".." away and serve something else than was asked for. */
function fileOf(folder: string, url: string): string | null {
  const written = /^[^:]+:\/\/[^/?#]*([^?#]*)/.exec(url)?.[1] ?? ''
  try {
    const file = path.resolve(
      folder,
      `.${decodeURIComponent(written === '' || written === '/' ? '/index.html' : written)}`,
    )
    const inside = path.relative(folder, file)
    const outside = inside === '' || inside === '..' || inside.startsWith(`..${path.sep}`)
    return outside || path.isAbsolute(inside) ? null : file
  } catch {
    return null
  }
}

export async function serveRendererFile(folder: string, request: SchemeRequest): Promise<Response> {
  if (request.method !== 'GET' && request.method !== 'HEAD') return blocked(405)
  const file = fileOf(folder, request.url)
  if (!file) return blocked()
  try {
    const content = await readFile(file)
    return new Response(request.method === 'HEAD' ? null : content, {
      headers: {
        'content-type': CONTENT_TYPES[path.extname(file)] ?? 'application/octet-stream',
        'content-security-policy': shellCsp(),
        'x-content-type-options': 'nosniff',
      },
    })
  } catch {
    return refuse(404, 'Not found')
  }
}
