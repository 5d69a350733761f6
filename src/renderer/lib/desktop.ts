import type { DesktopBridge } from '@shared/bridge.ts'

declare global {
  interface Window {
    /** Put there by the desktop app before the page runs; absent in a plain browser. */
    desktop?: DesktopBridge
  }
}

export const desktopBridge = (): DesktopBridge | undefined => window.desktop

export const companyBridge = (): DesktopBridge['company'] | undefined => window.desktop?.company
