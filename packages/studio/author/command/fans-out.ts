import type { CreatorInput } from '../creator.ts'
import { requireNativeModel } from '../models.ts'

/** Only Claude Code has sub-agents that keep to the working tree. */
export const fansOut = ({ codeImport, modelId }: Pick<CreatorInput, 'codeImport' | 'modelId'>): boolean =>
  codeImport === true && requireNativeModel(modelId).engine === 'claude'
