import { createTransport } from 'nodemailer'
import type { BriefMailer } from '../automations/mail-briefs.ts'
import type { Mailer } from './auth-routes.ts'

export function smtpBriefMailer(address: string, from: string): BriefMailer {
  const transport = createTransport(address)
  return async (to, subject, text) => {
    await transport.sendMail({ from, to, subject, text })
  }
}

export function smtpMailer(address: string, from: string): Mailer {
  const transport = createTransport(address)
  return async (email, code) => {
    await transport.sendMail({
      from,
      to: email,
      subject: `${code} is your Quorvane code`,
      text: `Your sign-in code is ${code}. It works once, for ten minutes.\n\nIf you did not ask for it, ignore this message.`,
    })
  }
}
