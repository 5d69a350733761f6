import { isPicture, textWithFiles } from '../attachments.ts'
import type { AgentMessage } from '../engine.ts'
import type { AppServer } from './app-server.ts'
import type { UserInput } from './protocol.ts'

const text = (words: string): UserInput => ({ type: 'text', text: words, text_elements: [] })

export async function userInput(message: AgentMessage): Promise<UserInput[]> {
  const pictures: UserInput[] = []
  for (const file of message.attachments) {
    if (await isPicture(file)) pictures.push({ type: 'localImage', path: file.path })
  }
  return [text(textWithFiles(message)), ...pictures]
}

export interface Skill {
  name: string
  description: string
  path: string
  enabled: boolean
}

export async function listSkills(server: AppServer, folder: string) {
  const { data } = await server.call<{ data: { skills: Skill[] }[] }>('skills/list', { cwds: [folder] })
  return data.flatMap(({ skills }) => skills).filter(({ enabled }) => enabled)
}

/** Codex's commands are its skills. */
export async function commandInput(server: AppServer, folder: string, command: string): Promise<UserInput[]> {
  const [, name = '', rest = ''] = /^\/(\S+)\s*([\s\S]*)$/.exec(command) ?? []
  const skill = (await listSkills(server, folder)).find(known => known.name === name)
  if (!skill) throw new Error(`Codex has no command "/${name}".`)
  return [{ type: 'skill', name, path: skill.path }, text(`$${name} ${rest}`.trim())]
}
