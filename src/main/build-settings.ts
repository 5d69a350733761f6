// What differs from one build of the application to another. Nothing here is secret.

declare const __QUORVANE_VERSION__: string
declare const __QUORVANE_PACKAGED__: boolean

// Set by the build; a run straight from the sources (a test) is an unversioned development build.
export const APP_VERSION = typeof __QUORVANE_VERSION__ === 'string' ? __QUORVANE_VERSION__ : '0.0.0'
export const PACKAGED = typeof __QUORVANE_PACKAGED__ === 'boolean' && __QUORVANE_PACKAGED__

/** The API server of a release build. */
export const PRODUCTION_API_URL = 'https://api.quorvane.example'

/** The HTTPS folder that holds the releases an installed application updates itself from. */
export const UPDATE_URL = 'https://updates.quorvane.example/desktop'

export const WEBSITE_URL = 'https://quorvane.example'
export const SUPPORT_EMAIL = 'support@quorvane.example'

export const DEEPSEEK_API_URL = 'https://api.deepseek.com'
export const DEEPSEEK_KEY_PREFIX = 'sk-'
