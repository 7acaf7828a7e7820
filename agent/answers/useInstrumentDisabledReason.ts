import { useI18n } from '#app/i18n/useI18n.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Why no instrument can be opened from an answer now. Undefined when it can. */
export function useInstrumentDisabledReason(): string | undefined {
  const { t } = useI18n()
  const isReplaying = useAppStore((state) => state.replayMode)
  const hasSymbol = useAppStore((state) => state.currentSymbol !== null)
  const reason = isReplaying ? 'replay' : hasSymbol ? undefined : 'noChart'
  return reason && t(`chartAgent.answerBlocks.instrument.disabled.${reason}`)
}
