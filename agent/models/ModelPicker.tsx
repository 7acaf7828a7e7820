/*
 * Draws the two controls that settle who answers and whether the model reasons first. Both read
 * the policy of the service and the user's preferences from their stores. A click passes the
 * change to selectModel or setThinking, and the result comes back through the same stores, so
 * neither control keeps a choice of its own. What the user can't choose stays in view together
 * with the reason.
 */
import { Brain, Check, ChevronDown } from 'lucide-react'
import { Fragment } from 'react'
import { useAgentPolicy, refreshPolicy } from '#agent/service/agentPolicy.ts'
import { deriveThinkingControl, isThinkingOn, type ThinkingControl } from '#agent/service/thinking.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuHeading, MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { AgentModel } from '#packages/core/agent/AgentCapabilities.ts'
import { BUILT_IN_MODEL_ID } from '#packages/core/agent/contract.ts'
import { modelsOf, selectedModelOf, selectModel, setThinking, useAgentPreferences } from './agentPreferences.ts'

interface ModelPickerProps {
  /**
   * Locks the button that opens the menu. It has no effect on a lone model, which is shown as
   * plain text.
   */
  disabled: boolean
  /** Pictures go with the question, and not every model reads them. */
  hasImages: boolean
  /** Stands below the models. */
  note?: string
  /** Why the host can't work with a model. */
  refusalOf?: (model: AgentModel) => string | undefined
}

/** Names who answers, and lets the user choose another. */
export function ModelPicker({ disabled, hasImages, note, refusalOf }: ModelPickerProps) {
  const { t } = useI18n()
  const policy = useAgentPolicy((state) => state.policy)
  // Subscribed to here so that a new choice shows at once. The default in selectedModelOf reads
  // the same value, but would not cause a render.
  const choice = useAgentPreferences((state) => state.choice)
  const { button, dropdown } = useDropdown()
  const models = modelsOf(policy)
  const selected = selectedModelOf(policy, choice)
  // The early returns stand below the hooks, which have to run in the same order on every render.
  if (models.length === 0) return null
  // A lone model that is not selected still gets the menu, because the entry for trying again is
  // in there.
  if (selected && models.length === 1) {
    return (
      <Tooltip content={t('chartAgent.model.single', { name: selected.displayName })}>
        <span className="agent-model">{selected.displayName}</span>
      </Tooltip>
    )
  }
  // Picking the model that already answers just closes the menu and saves nothing. The promise can
  // be ignored, as selectModel turns a failed save into a notice.
  const choose = (model: AgentModel) => () => {
    dropdown.onClose()
    if (model.id !== selected?.id) void selectModel(model)
  }
  // A Set keeps the order of first appearance, so models of the tiers a, b, a give the groups a
  // and b, with both models of a in the first.
  const tiers = [...new Set(models.map(({ tier }) => tier))]
  const name = selected?.displayName
  return (
    <>
      <Button
        {...button}
        size="xs"
        variant="ghost"
        className="agent-model"
        disabled={disabled}
        aria-haspopup="menu"
        aria-label={name ? t('chartAgent.model.triggerAria', { name }) : t('chartAgent.model.choose')}
        title={name ? t('chartAgent.model.triggerTitle', { name }) : t('chartAgent.model.choose')}
        iconRight={<Icon icon={ChevronDown} size="sm" />}
      >
        {name ?? t('chartAgent.model.choose')}
      </Button>
      <MenuOrSheet {...dropdown} placement="top-end" label={t('chartAgent.model.choose')}>
        {!selected && (
          <MenuItem
            label={t('chartAgent.model.retry')}
            description={t('chartAgent.model.unavailable')}
            onClick={() => {
              // If the new policy names a selected model that it also offers, this entry
              // disappears with the next render.
              dropdown.onClose()
              void refreshPolicy()
            }}
          />
        )}
        {tiers.map((tier, index) => (
          <Fragment key={tier}>
            {index > 0 && <MenuSeparator />}
            <div role="group" aria-label={t(`chartAgent.model.tiers.${tier}`)}>
              <MenuHeading>{t(`chartAgent.model.tiers.${tier}`)}</MenuHeading>
              {models.map((model) => {
                // Each group goes through the whole list, so models of one tier come together even
                // when they are scattered in it.
                if (model.tier !== tier) return null
                // Missing picture support comes first, and the host is asked only when that is no
                // obstacle. Undefined means that the model can be chosen.
                const refusal = hasImages && !model.vision ? t('chartAgent.model.noImages') : refusalOf?.(model)
                return (
                  <MenuItem
                    key={model.id}
                    role="menuitemradio"
                    aria-checked={model.id === selected?.id}
                    aria-disabled={refusal !== undefined}
                    label={model.displayName}
                    description={refusal}
                    trailing={model.id === selected?.id && <Icon icon={Check} size="sm" />}
                    onClick={choose(model)}
                  />
                )
              })}
            </div>
          </Fragment>
        ))}
        {note && <MenuHeading>{note}</MenuHeading>}
      </MenuOrSheet>
    </>
  )
}

/** Whether the model reasons before it answers. Some models leave no choice, and then it shows what holds. */
export function ThinkingToggle() {
  const { t } = useI18n()
  const policy = useAgentPolicy((state) => state.policy)
  const { thinking, isSavingThinking } = useAgentPreferences()
  const choice = useAgentPreferences((state) => state.choice)
  // Rules have nothing to think about.
  if (!policy?.thinking || selectedModelOf(policy, choice)?.id === BUILT_IN_MODEL_ID) return null
  // The policy decides whether there is anything to switch. The user's preference goes in beside
  // it to tell which state is shown.
  const control = deriveThinkingControl(policy)
  const isOn = isThinkingOn(control, thinking)
  // The button is marked as disabled for assistive technology but stays reachable, so its tooltip
  // can tell why the state is fixed. That mark stops no clicks by itself, hence the check of
  // control.enabled in the handler. A click during a save is dropped by setThinking.
  return (
    <Tooltip content={t(`chartAgent.thinking.${titleOf(control, isOn)}`)}>
      <Button
        size="xs"
        variant="ghost"
        icon={<Icon icon={Brain} size="sm" />}
        aria-pressed={isOn}
        aria-busy={isSavingThinking}
        aria-disabled={!control.enabled}
        onClick={() => control.enabled && void setThinking(isOn ? 'off' : 'on')}
      >
        {t('chartAgent.thinking.label')}
      </Button>
    </Tooltip>
  )
}

/**
 * Gives the last part of a translation key. A control that is not enabled and has fixed "on" gives
 * "fixedOn", and one without a fixed value gives "fixedUnknown". While it is enabled, fixed is not
 * looked at.
 */
function titleOf({ enabled, fixed }: ThinkingControl, isOn: boolean): string {
  if (enabled) return isOn ? 'onTitle' : 'offTitle'
  return { on: 'fixedOn', off: 'fixedOff', unknown: 'fixedUnknown' }[fixed ?? 'unknown']
}
