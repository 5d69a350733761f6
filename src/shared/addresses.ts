/** Origin of the application's own pages, and the origin that every API call of the main process declares. */
export const APP_ORIGIN = 'quorvane-app://app'

/** Where `npm start` runs the API server. */
export const DEVELOPMENT_API_ORIGIN = 'http://127.0.0.1:3200'

/** The window argument that tells the bridge which API server this build talks to. */
export const API_ORIGIN_ARGUMENT = '--quorvane-api-origin='
