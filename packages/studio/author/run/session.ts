// The tool's own session of each model, which the project's next turn goes on with.
import path from 'node:path'
import { isRecord } from '@shared/studio/record.ts'
import { readJson, writePrivateJson } from '../../workspace/files/json.ts'

export interface SessionMemory {
  read(): string | undefined
  save(sessionId: string): Promise<void>
}

export function sessionMemory(folder: string, modelId: string): SessionMemory {
  const file = path.join(folder, `session-${modelId.replace(/[^A-Za-z0-9._-]/g, '_')}.json`)
  return {
    read() {
      const record = readJson(file)
      const isOurs = isRecord(record) && record.modelId === modelId
      return isOurs && typeof record.sessionId === 'string' ? record.sessionId || undefined : undefined
    },
    async save(sessionId) {
      writePrivateJson(file, { modelId, sessionId, updatedAt: new Date().toISOString() })
    },
  }
}
