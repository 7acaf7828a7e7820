/*
 * Runs the shared check for dead controls on `/?mode=chart`.
 */
import { nothingIsDead } from './nothingIsDead.ts'

nothingIsDead('in a chart tab', {}, '/?mode=chart')
