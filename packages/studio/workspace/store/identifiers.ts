export const SET_ID = /^set-[a-z0-9-]+$/
export const SCREEN_ID = /^screen-[a-z0-9-]+$/
export const WORKSPACE_SLUG = /^[a-z0-9]+(?:-[a-z0-9]+)*$/
export const SHA256 = /^[0-9a-f]{64}$/

export function validateSetId(setId: string): void {
  if (!SET_ID.test(setId)) throw new Error('Invalid workspace set id')
}
