/**
 * What a desktop platform hands the bridge script, in the window's isolated context and the main frame alone,
 * as the global `quorvaneBridgeRuntime`. The script uses nothing else of the platform.
 */
export interface BridgeRuntime {
  /** The operating system's identifier, for example "darwin". */
  platform: string
  /** The process arguments of the window. */
  arguments: string[]
  /** The form in which this window's pages can use an address of an application scheme. */
  pageAddress(url: string): string
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** Gives back the function that removes exactly this listener. */
  onPush(channel: string, listener: (payload: unknown) => void): () => void
  /** Puts one object on the page's window, its functions included. */
  expose(name: string, value: object): void
}

declare global {
  var quorvaneBridgeRuntime: BridgeRuntime | undefined
}
