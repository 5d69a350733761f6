/** How full an agent's context grows before the tool compacts it: beyond this, turns get slow and dear, not better. */
export const NATIVE_COMPACT_WINDOW_TOKENS = 240_000

/** What every Codex model that Quorvane offers can hold. */
export const CODEX_CONTEXT_WINDOW_TOKENS = 500_000
