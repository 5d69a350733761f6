/** What goes wrong until somebody mends it: Home names it for as long as that takes. */
export interface Trouble {
  /** Unique among all of them. */
  id: string
  title: string
  detail: string
  /** Where it can be mended, or looked into. */
  route: string
  actionLabel: string
}
