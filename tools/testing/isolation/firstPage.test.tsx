/*
 * Checks for leftovers of secondPage.test.tsx, then leaves its own in localStorage.
 */
import { leaveAllOnPage } from './leftOnPage.testing.ts'

leaveAllOnPage('first')
