/** Where the founder connects what publishes the company's posts. */
export const CONNECT = '/settings/integrations?open=zernio'
