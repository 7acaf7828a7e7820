/*
 * Checks two promises of the profile code: a slow read doesn't undo a newer save, and the
 * automatic prompt for a name comes once. The service and the browser's storage are replaced,
 * while the stores are the real ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { drillApi } from '#features/training/session/drillApi.ts'
import type { DrillProfile } from '#packages/core/training/drillProfile.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { useBoardNamePrompt } from './boardNamePrompt.ts'
import { followBoardName, loadDrillProfile, updateDrillProfile, useDrillProfileStore } from './drillProfileStore.ts'
import { offerBoardNameOnce } from './offerBoardNameOnce.ts'

test('a switch that is changed while the profile is read again keeps its new state', async () => {
  // Without a user, loadDrillProfile returns before it reads anything.
  adoptCredentials('user', 'token')
  onTestFinished(clearInMemoryCredentials)
  const stored: DrillProfile = { joinBoard: true, showTrades: true, showSymbols: true }
  const read = vi.spyOn(drillApi, 'profile').mockResolvedValue(stored)
  vi.spyOn(drillApi, 'updateProfile').mockImplementation(async (changes) => ({ ...stored, ...changes }))
  onTestFinished(() => void vi.restoreAllMocks())
  await loadDrillProfile()
  // The board knows no name either, so nothing has changed elsewhere.
  followBoardName(null)
  expect(read).toHaveBeenCalledTimes(1)

  let answer!: (profile: DrillProfile) => void
  // This read stays open until answer is called, which lets the save finish in between.
  read.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const reading = loadDrillProfile({ force: true })
  await updateDrillProfile({ showTrades: false })
  // The late answer still says showTrades is true. It is dropped because the store no longer holds
  // the profile that was known when the read began.
  answer(stored)
  await reading
  expect(useDrillProfileStore.getState().profile).toMatchObject({ showTrades: false })
})

test('a name for the boards is asked for once by itself', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  const offer = () => {
    const answer = offerBoardNameOnce()
    // The prompt opens before the first await, so it can be answered here. The second offer opens
    // none, and close is null.
    useBoardNamePrompt.getState().close?.(true)
    return answer
  }
  expect({ first: await offer(), second: await offer() }).toEqual({ first: true, second: false })
})
