// What differs from one build of the application to another. Nothing here is secret.

/** The API server of a release build. */
export const PRODUCTION_API_URL = 'https://api.quorvane.example'

/** The HTTPS folder that holds the releases an installed application updates itself from. */
export const UPDATE_URL = 'https://updates.quorvane.example/desktop'

export const WEBSITE_URL = 'https://quorvane.example'
export const SUPPORT_EMAIL = 'support@quorvane.example'

export const DEEPSEEK_API_URL = 'https://api.deepseek.com'
export const DEEPSEEK_KEY_PREFIX = 'sk-'
