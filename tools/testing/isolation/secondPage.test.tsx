/*
 * Checks for leftovers of firstPage.test.tsx, then leaves its own in localStorage.
 */
import { leaveAllOnPage } from './leftOnPage.testing.ts'

leaveAllOnPage('second')
