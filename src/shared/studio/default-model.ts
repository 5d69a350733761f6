/** The author model of studio work when none is saved or given. */
export const STUDIO_DEFAULT_MODEL = 'claude-code:claude-opus-5-5'
