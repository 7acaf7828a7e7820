// Runs before every test file in Node, ahead of `setup.ts`, so that its end comes last.
import { afterAll } from 'vitest'
import { followWork } from './endWork.ts'

/**
 * Files share their process. A request that one of them had left in a queue once started in the next, and put its time-out
 * on the clock that this one had stopped. So all work ends with its file, and no test has to remember any.
 */
afterAll(followWork())
