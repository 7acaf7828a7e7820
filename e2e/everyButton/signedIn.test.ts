/*
 * Runs the button check with default options and the full workbench.
 */
import { nothingIsDead } from './nothingIsDead.ts'

nothingIsDead('signed in')
