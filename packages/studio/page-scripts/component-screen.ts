// Runs before the modules of component screens.
import { keepOnPage } from './keep-on-page.ts'

keepOnPage()
