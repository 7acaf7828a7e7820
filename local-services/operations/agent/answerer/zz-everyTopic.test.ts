/*
 * Turns requestReading.isNew on for this run and expects faultsOfEveryTopic to resolve to an empty
 * list of faults.
 */
import { requestReading } from '#local-services/operations/agent/requests/requestReading.ts'
requestReading.isNew = true
import { expect, test } from 'vitest'
import { faultsOfEveryTopic } from './everyTopic.testing.ts'

test('no topic tells of another instrument, takes a missing day for a failure, or offers what is unknown here', async () => {
  expect(await faultsOfEveryTopic()).toEqual([])
})
