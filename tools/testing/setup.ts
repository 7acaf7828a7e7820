// Runs before every test file, in Node and in the browser.
import { beforeEach } from 'vitest'
import { startFresh } from '#packages/core/lifetime/startFresh.ts'
import './withoutProduct.ts'

beforeEach(startFresh)
