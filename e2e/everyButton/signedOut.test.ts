/*
 * Runs the button check with the account explicitly set to undefined.
 */
import { nothingIsDead } from './nothingIsDead.ts'

nothingIsDead('signed out', { account: undefined })
