/*
 * Checks for another file's leftovers, then leaves its own as second.
 */
import { leaveAllBehind } from './leftBehind.testing.ts'

leaveAllBehind('second')
