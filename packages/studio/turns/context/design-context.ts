import { sha256 } from '../../workspace/files/hashed.ts'

export interface TokenContext {
  markdown: string
  /** Of the theme that it speaks of, if any. */
  revision: string | null
}

export interface DesignContextReceipt {
  schemaVersion: 2
  compilerVersion: 'desktop-design-v2'
  setId: string
  compiledAt: string
  packetHash: string
  sources: { kind: string; id: string; versionHash: string; bytes: number; includedWhy: string }[]
  omissions: never[]
}

/** A record of exactly which texts an author was given. */
export function designContextReceipt(
  setId: string,
  standingMarkdown: string,
  tokens: TokenContext,
): DesignContextReceipt {
  const source = (kind: string, id: string, text: string, includedWhy: string) => ({
    kind,
    id,
    versionHash: sha256(text),
    bytes: Buffer.byteLength(text),
    includedWhy,
  })
  return {
    schemaVersion: 2,
    compilerVersion: 'desktop-design-v2',
    setId,
    compiledAt: new Date().toISOString(),
    packetHash: sha256(`${tokens.markdown}\0${standingMarkdown}`),
    sources: [
      ...(tokens.revision === null
        ? []
        : [source('token_authority', 'studio:tokens', tokens.markdown, 'always-on visual contract')]),
      source(
        'standing_document',
        'discipline:design',
        standingMarkdown,
        'standing design discipline context',
      ),
    ],
    omissions: [],
  }
}
