import { RefreshCw } from 'lucide-react'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { buildExamplePrompts, EXAMPLES_PER_BATCH } from './examplePrompts.ts'
import type { TurnController } from './TurnController.ts'

interface AgentEmptyStateProps {
  controller: TurnController
  disabled: boolean
}

/** Offers questions about the instrument on the chart. A press puts one into the composer. */
export function AgentEmptyState({ controller, disabled }: AgentEmptyStateProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = useAppStore(selectCurrentStock)
  const mention = stock ? instrumentMentionFor(stock)?.mentions[0] : undefined
  const name = mention ? `@${mention.name}` : stock ? nameOf(stock) : ''
  const examples = buildExamplePrompts(stock, name)
  const [batch, setBatch] = useStateOf(stock ? toQualifiedCode(stock) : '', 0)
  const batchCount = Math.ceil(examples.length / EXAMPLES_PER_BATCH)
  const shown = Array.from(
    { length: Math.min(EXAMPLES_PER_BATCH, examples.length) },
    (_, index) => examples[(batch * EXAMPLES_PER_BATCH + index) % examples.length]!,
  )
  return (
    <div className="agent-empty">
      <h3>{t('chartAgent.empty.title')}</h3>
      <p>{t('chartAgent.empty.intro')}</p>
      <div className="agent-empty__caption">
        {t('chartAgent.empty.tryAsking')}
        {batchCount > 1 && (
          <IconButton
            size="xs"
            icon={<Icon icon={RefreshCw} size="sm" />}
            aria-label={t('chartAgent.empty.shuffle')}
            disabled={disabled}
            onClick={() => setBatch((batch + 1) % batchCount)}
          />
        )}
      </div>
      <ul aria-label={t('chartAgent.empty.examplesAria')}>
        {shown.map(({ id, label, prompt }) => (
          <li key={id}>
            <Button
              size="sm"
              variant="ghost"
              fullWidth
              disabled={disabled}
              title={t('chartAgent.empty.fillInput')}
              onClick={() => controller.compose({ question: prompt, mentions: mention ? [mention] : [] })}
            >
              {label}
            </Button>
          </li>
        ))}
      </ul>
    </div>
  )
}
