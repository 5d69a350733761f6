import { sha256 } from '../../workspace/files/hashed.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import type { TokenContext } from './token-text.ts'

/** A record of exactly which texts an author was given. */
export interface DesignContextReceipt {
  schemaVersion: 2
  compilerVersion: 'desktop-design-v2'
  setId: string
  compiledAt: string
  packetHash: string
  sources: { kind: string; id: string; versionHash: string; bytes: number; includedWhy: string }[]
  omissions: never[]
}

export interface CompiledDesignContext {
  /** The standing design text. */
  packet: string
  tokenPacket: string
  receipt: DesignContextReceipt
}

export function compileDesignContext({
  setId,
  standingDesignMarkdown,
  tokenContext,
}: {
  setId: string
  standingDesignMarkdown: string
  tokenContext: TokenContext
}): CompiledDesignContext {
  const { bytes, hash, markdown, revision } = tokenContext
  const tokenAuthority = {
    kind: 'token_authority',
    id: 'studio:tokens',
    versionHash: hash,
    bytes,
    includedWhy: 'always-on visual contract',
  }
  const standingDocument = {
    kind: 'standing_document',
    id: 'discipline:design',
    versionHash: sha256(standingDesignMarkdown),
    bytes: Buffer.byteLength(standingDesignMarkdown),
    includedWhy: 'standing design discipline context',
  }
  return {
    packet: standingDesignMarkdown,
    tokenPacket: markdown,
    receipt: {
      schemaVersion: 2,
      compilerVersion: 'desktop-design-v2',
      setId,
      compiledAt: new Date().toISOString(),
      packetHash: sha256(`${markdown}\0${standingDesignMarkdown}`),
      sources: revision === null ? [standingDocument] : [tokenAuthority, standingDocument],
      omissions: [],
    },
  }
}

export const persistDesignContext = (store: WorkspaceStore, { receipt }: CompiledDesignContext): void =>
  store.writeContextReceipt(receipt.setId, receipt)
