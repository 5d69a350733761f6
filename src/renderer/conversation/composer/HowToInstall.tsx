import { LinkButton } from '../../components/Button.tsx'

/** Beside the word that an agent tool is missing: the commands stand on the page to which it leads. */
export const HowToInstall = () => (
  <LinkButton variant="quiet" size="small" to="/connect">
    How to install
  </LinkButton>
)
