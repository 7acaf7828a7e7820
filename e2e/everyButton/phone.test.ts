/*
 * Runs the button check on a page opened with the phone options.
 */
import { PHONE } from '#e2e/harness/openPage.ts'
import { nothingIsDead } from './nothingIsDead.ts'

nothingIsDead('on a phone', PHONE)
