/*
 * Builds the starting view of the agent's panel, which offers three ways into a turn: a one-click
 * analysis, a batch of example questions and the user's own skills. The examples are built from
 * the instrument on the chart, its shown price and its indicator types, so they follow the chart.
 * Pressing an example composes a question, and a skill's text is handed to putSkill, while the
 * one-click entry submits a turn straight away. All of it acts on the one TurnController that is
 * passed down as a prop.
 */
import { Pencil, RefreshCw } from 'lucide-react'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { loadStructureChoice, structureSummary } from '#agent/asking/structure/structureChoice.ts'
import { StructurePickerPopover } from '#agent/asking/structure/StructurePickerPopover.tsx'
import { hasFeature, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { openSkillEditor } from '#agent/skills/editor/skillEditor.ts'
import { putSkill } from '#agent/skills/putSkill.ts'
import { useSkillsStore } from '#agent/skills/SkillsStore.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useShownQuote } from '#market-data/quotes/useShownQuote.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { AgentIntro } from './AgentIntro.tsx'
import { buildExamplePrompts, EXAMPLES_PER_BATCH } from './examplePrompts.ts'
import type { TurnController } from './TurnController.ts'

interface AgentEmptyStateProps {
  controller: TurnController
  /**
   * Turns off whatever starts or fills a question. Creating and editing skills ignores it and
   * stays possible.
   */
  disabled: boolean
}

/** Offers questions about the instrument on the chart. A press puts one into the composer. */
export function AgentEmptyState({ controller, disabled }: AgentEmptyStateProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = useAppStore(selectCurrentStock)
  // Only the first mention is used. It is undefined both without an instrument and when the helper
  // yields nothing, and the plain name stands in for it below.
  const mention = stock ? instrumentMentionFor(stock)?.mentions[0] : undefined
  const name = mention ? `@${mention.name}` : stock ? nameOf(stock) : ''
  // Selects the wording of the second line in AgentIntro, as long as the intro has not been
  // dismissed.
  const changesCharts = useAgentPolicy(({ policy }) => hasFeature(policy, 'indicatorActions'))
  // Shows the one-click entry and also removes the 'analyze' example below, so that the same offer
  // does not appear twice.
  const canAnalyze = useAgentPolicy((state) => state.oneClickEnabled) && stock !== null
  const price = useShownQuote(stock)?.price
  // Joined into one string because a selector that returned a new array would differ on each run,
  // while equal strings compare as equal. The list is split again on the next line.
  const types = useAppStore(({ indicators }) => indicators.map(({ type }) => type).join())
  const offered = buildExamplePrompts(stock, name, { price, indicators: types.split(',') })
  const examples = offered.filter(({ id }) => id !== 'analyze' || !canAnalyze)
  // The batch number belongs to the qualified code of the instrument and starts at 0, the first
  // batch.
  const [batch, setBatch] = useStateOf(stock ? toQualifiedCode(stock) : '', 0)
  // Rounded up so that a remainder gets a batch too: 7 examples at 3 per batch would make 3
  // batches.
  const batchCount = Math.ceil(examples.length / EXAMPLES_PER_BATCH)
  // The index wraps round the end to fill the last batch: with 7 examples at 3 per batch, batch 2
  // shows indexes 6, 0 and 1. The length is capped at the number of examples, so none appears
  // twice and the list keys stay unique. With no examples the callback never runs, so there is no
  // remainder by zero. Wrapping also keeps the index valid when the list gets shorter while a
  // later batch is shown.
  const shown = Array.from(
    { length: Math.min(EXAMPLES_PER_BATCH, examples.length) },
    (_, index) => examples[(batch * EXAMPLES_PER_BATCH + index) % examples.length]!,
  )
  // The shuffle button needs at least two batches, since a single one would only turn into itself.
  // After the last batch it goes back to the first.
  return (
    <div className="agent-empty">
      <h3>{t('chartAgent.empty.title')}</h3>
      <AgentIntro directDisplay={changesCharts} />
      {canAnalyze && <StructureEntry controller={controller} disabled={disabled} />}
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
        {shown.map(({ id, icon, label, prompt }) => (
          <li key={id}>
            <Button
              size="sm"
              variant="ghost"
              fullWidth
              icon={<Icon icon={icon} size="sm" />}
              disabled={disabled}
              title={t('chartAgent.empty.fillInput')}
              onClick={() => controller.compose({ question: prompt, mentions: mention ? [mention] : [] })}
            >
              {label}
            </Button>
          </li>
        ))}
      </ul>
      <OwnSkills controller={controller} disabled={disabled} />
    </div>
  )
}

/** Reads the chart on several timeframes with one click. */
function StructureEntry({ controller, disabled }: AgentEmptyStateProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const canPick = useAgentPolicy((state) => state.timeframesEnabled)
  // Loaded again on each render rather than copied into state, so there is no second copy to keep
  // in step with the saved choice.
  const summary = structureSummary(loadStructureChoice())
  const pickLabel = t('chartAgentStructure.set.entry.pickAria', { summary })
  // The main button submits `true`, which names no timeframes, while the popover submits the
  // choice made in it. Where the policy does not allow picking, a caption takes the place of the
  // button that opens the popover.
  return (
    <div className="agent-empty__entry">
      <Button
        size="sm"
        variant="secondary"
        disabled={disabled}
        title={t('chartAgentStructure.entry.serverNote')}
        onClick={() => controller.submitTurn({ oneClick: true })}
      >
        {t('chartAgentStructure.entry.title')}
      </Button>
      {canPick ? (
        <Button {...button} size="sm" variant="ghost" disabled={disabled} aria-label={pickLabel} title={pickLabel}>
          {summary}
        </Button>
      ) : (
        t('chartAgentStructure.entry.captionShort')
      )}
      <StructurePickerPopover
        {...dropdown}
        disabled={disabled}
        onAnalyze={(choice) => controller.submitTurn({ oneClick: choice })}
      />
    </div>
  )
}

/**
 * Lists the skills of the shared store with a row at the end for a new one. openSkillEditor gets
 * the skill when one is edited and no argument when one is created.
 */
function OwnSkills({ controller, disabled }: AgentEmptyStateProps) {
  const { t } = useI18n()
  const skills = useSkillsStore((state) => state.skills)
  return (
    <>
      <div className="agent-empty__caption">{t('agentCards.skills.mine')}</div>
      <ul aria-label={t('agentCards.skills.mine')}>
        {skills.map((skill) => (
          <li key={skill.id} className="agent-skill">
            <Button
              size="sm"
              variant="ghost"
              fullWidth
              disabled={disabled}
              title={skill.text}
              onClick={() => putSkill(controller, skill.text)}
            >
              {skill.name}
            </Button>
            <IconButton
              size="sm"
              icon={<Icon icon={Pencil} size="sm" />}
              aria-label={t('agentCards.skills.editNamed', { name: skill.name })}
              title={t('agentCards.skills.edit')}
              onClick={() => openSkillEditor(skill)}
            />
          </li>
        ))}
        <li>
          <Button size="sm" variant="ghost" fullWidth onClick={() => openSkillEditor()}>
            {t('agentCards.skills.create')}
          </Button>
        </li>
      </ul>
    </>
  )
}
