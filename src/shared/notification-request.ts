/** A system banner that the renderer asks for. */
export interface NotificationRequest {
  id: string
  title: string
  body: string
  route: string
}
