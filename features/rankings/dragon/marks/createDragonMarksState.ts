// The days on which a stock was on the dragon-tiger list, as marks on its chart. This file is part of the first script,
// so it names the code of the list only in a loader.
import { localeStore, t } from '#app/i18n/i18n.ts'
import { onThemeApplied } from '#app/kit/theme/applyTheme.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import type { MarksStateSource } from '#chart/host/marksSource.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { DragonTigerMarksProvider } from './DragonTigerMarksProvider.ts'

const isOn = () => useAppStore.getState().chartSettings.showDragonMarks

/**
 * The chart asks again whenever the switch changes, a stock's history has been read anew, or the language or the colours
 * have changed, which the marks hold as texts.
 */
export function createDragonMarksState(): MarksStateSource {
  let refreshCount = 0
  let onChange: (() => void) | undefined
  let provider: DragonTigerMarksProvider | undefined
  const noticeRefresh = () => {
    refreshCount++
    onChange?.()
  }
  return {
    extraMarksProviders: [
      {
        id: 'dragon-list',
        name: t('chartUi.dragonList.name'),
        priority: 20,
        defaultEnabled: true,
        async getMarks(...query) {
          if (!isOn()) return []
          const loaded = await importWithRecovery(() => import('./DragonTigerMarksProvider.ts'))
          provider ??= new loaded.DragonTigerMarksProvider(noticeRefresh)
          return provider.getMarks(...query)
        },
        dispose: () => provider?.dispose(),
      },
    ],
    getMarksStateFingerprint: () => `dragon:${isOn() ? 1 : 0}:${refreshCount}`,
    subscribeMarksStateChange(listener) {
      onChange = listener
      return releaseAll(
        () => (onChange = undefined),
        onThemeApplied(noticeRefresh),
        localeStore.subscribe(noticeRefresh),
        useAppStore.subscribe((state, before) => {
          if (state.chartSettings.showDragonMarks !== before.chartSettings.showDragonMarks) listener()
        }),
      )
    },
  }
}
