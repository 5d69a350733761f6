import type { MenuHost, MenuItem } from '../platform.ts'
import { type Command, type MenuFace, menuCommands } from './menu-commands.ts'

/** The one menu; windows show it when they are asked for it. */
export class ApplicationMenu implements MenuHost {
  face: MenuFace = { menus: [], accelerators: {} }
  about = ''
  #commands: Command[] = []

  setAbout({ name, version, website }: { name: string; version: string; website: string }): void {
    this.about = `${name} ${version}\n${website}`
  }

  install(menu: MenuItem[]): void {
    const { face, commands } = menuCommands(menu)
    this.face = face
    this.#commands = commands
  }

  command(id: number): Command | undefined {
    return this.#commands[id]
  }
}
