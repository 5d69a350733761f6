/** What the server answers while it brings a large company's records to its version. */
export const PREPARING_RECORDS =
  'Your records are being prepared for this version. That can take some minutes, and Quorvane opens by itself.'
