import { useSyncExternalStore } from 'react'
import { deviceStore } from '#app/platform/browserStores.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { EventBus } from '#services/events/EventBus.ts'

/** A JSON object from flag name to value, which a developer sets by hand. */
const OVERRIDES_KEY = 'kestrune_feature_flags'

const FEATURE_FLAGS = [
  {
    name: 'ws_push_for_watchlist',
    description: '自选股行情用 WS 推送（替代 60s 轮询）',
    defaultEnabled: false,
    experimental: true,
  },
  {
    name: 'mobile-sheet-tabs',
    description: '手机标签栏以图表为中心，行情在图表上方展开',
    defaultEnabled: false,
    experimental: true,
  },
  { name: 'invite-promo', description: '在帮助菜单中显示邀请入口', defaultEnabled: false, experimental: false },
] as const

type FeatureFlagName = (typeof FEATURE_FLAGS)[number]['name']

const log = createLogger('FeatureFlags')
const changes = new EventBus<{ replaced: undefined }>()
let serverFlags: Record<string, boolean> = {}

onStartFresh(() => setServerFeatureFlags({}))

export function setServerFeatureFlags(flags: Record<string, boolean>): void {
  serverFlags = flags
  changes.emit('replaced')
}

/** The service's flag wins over a local override, and that over the default. */
export function isFeatureEnabled(name: FeatureFlagName): boolean {
  const flag = FEATURE_FLAGS.find((known) => known.name === name)
  if (!flag) {
    log.warn(`未知的 feature flag: ${name}`)
    return false
  }
  return Boolean(serverFlags[name] ?? deviceStore.getRecord(OVERRIDES_KEY)?.[name] ?? flag.defaultEnabled)
}

/** The listener runs when the service's flags are replaced, but not when a local override changes. */
export function subscribeFeatureFlags(listener: () => void): Release {
  return changes.on('replaced', listener)
}

export function useFeatureFlag(name: FeatureFlagName): boolean {
  return useSyncExternalStore(subscribeFeatureFlags, () => isFeatureEnabled(name))
}
