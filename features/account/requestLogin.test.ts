import { expect, onTestFinished, test } from 'vitest'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { requestLogin } from './requestLogin.ts'

test('nobody signs in in a chart window, which must hold no credentials', () => {
  onTestFinished(() => {
    globalThis.desktopBridge = undefined
    useAppStore.getState().setAccountModalVisible(false)
  })
  globalThis.desktopBridge = { capabilityRole: 'chart' }
  requestLogin()
  expect(useAppStore.getState().accountModalVisible).toBe(false)
  globalThis.desktopBridge = undefined
  requestLogin()
  expect(useAppStore.getState().accountModalVisible).toBe(true)
})
