/*
 * Runs the settings kit through a proposal against a real workspace: it applies two changes,
 * alters one of them as a user would, and then undoes. Snapshots before and after show which
 * settings moved.
 */
import { expect, test } from 'vitest'
import { propose } from '#agent/actions/journal/kit.testing.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { clientSettingsSnapshot } from './clientSettings.ts'
import { settingsChangeKit } from './settingsChange.ts'

test('rises and falls get the colours that were asked for, and an undo leaves what the user has chosen since', async () => {
  await openWorkspace()
  adoptCredentials('ann', 'token')
  useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
  const before = clientSettingsSnapshot()
  // The pair belongs to no named preset, so the expected snapshot carries `up` and `down` without
  // a `preset`.
  const [up, down] = ['#112233', '#445566']
  const { execute, undo, outcome } = propose(settingsChangeKit, 'settings_change', {
    settingsChange: {
      ops: [
        { setting: 'price_colors', priceColors: { up, down } },
        { setting: 'default_chart_type', chartType: 'line' },
      ],
    },
  })
  await execute()
  expect({ ...clientSettingsSnapshot(), outcome: outcome() }).toEqual({
    ...before,
    priceColors: { up, down },
    defaultChartType: 'line',
    outcome: 'applied applied applied',
  })
  // The chart type is now neither the applied 'line' nor the former one, so the undo has to refuse
  // that item.
  workspace().updateChartSettings({ chartType: 'area' })
  await undo()
  // The colours are back as they were, while 'area' stays.
  expect({ ...clientSettingsSnapshot(), outcome: outcome() }).toEqual({
    ...before,
    defaultChartType: 'area',
    outcome: 'undone undone review_changed',
  })
})
