/*
 * Guards the channel sets of the two window roles against drifting apart, and pins how a window's
 * role is read from its arguments.
 */
import { expect, test } from 'vitest'
import { CHART_ALLOWED_CHANNELS, MAIN_ALLOWED_CHANNELS, RETIRED_CHANNELS, SENSITIVE_CHANNELS } from './channels.ts'
import { parseWindowIpcRoleFromArgv } from './windowArgs.ts'

test('a chart window may use part of what the main window may, and nothing sensitive', () => {
  const chartChannels = [...CHART_ALLOWED_CHANNELS]
  expect(chartChannels.filter((channel) => !MAIN_ALLOWED_CHANNELS.has(channel))).toEqual([])
  expect(chartChannels.filter((channel) => SENSITIVE_CHANNELS.has(channel))).toEqual([])
  // The chart set needs no check of its own here, since the first expectation makes it a subset of
  // the main set.
  expect([...RETIRED_CHANNELS].filter((channel) => MAIN_ALLOWED_CHANNELS.has(channel))).toEqual([])
})

// The first usable role wins, so "admin" is passed over, while "Chart" fails the case-sensitive
// comparison and leaves the default.
test.each([
  { argv: ['--ks-window-role=admin', '--ks-window-role=chart'], role: 'chart' },
  { argv: ['--ks-window-role=main', '--ks-window-role=chart'], role: 'main' },
  { argv: ['--ks-window-role=Chart', '--type=page'], role: 'main' },
])('the arguments $argv mean the role $role', ({ argv, role }) => {
  expect(parseWindowIpcRoleFromArgv(argv)).toBe(role)
})
