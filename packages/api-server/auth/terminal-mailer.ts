import type { Mailer } from './auth-routes.ts'

/** For one machine: whoever starts the server reads the code where it runs. */
export const terminalMailer: Mailer = (email, code) => {
  console.log(`Sign-in code for ${email}: ${code}`)
  return 'terminal'
}
