// Who answers the user's questions, and whether a model reasons first. The service keeps both for all devices.
import { create } from 'zustand'
import { agentErrorCodeOf } from '#agent/service/agentErrors.ts'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { DEFAULT_THINKING_MODE, type ThinkingMode } from '#agent/service/thinking.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentCapabilities, AgentModel, AgentPreferences } from '#packages/core/agent/AgentCapabilities.ts'
import { BUILT_IN_MODEL_ID } from '#packages/core/agent/contract.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'

interface PreferencesState {
  /** The model that the user has just chosen, or that took over, until the service names it too. */
  choice: string | undefined
  thinking: ThinkingMode
  isSavingThinking: boolean
  /** What the user should know about the last choice. */
  notice: string
}

const NOTHING: PreferencesState = {
  choice: undefined,
  thinking: DEFAULT_THINKING_MODE,
  isSavingThinking: false,
  notice: '',
}

export const useAgentPreferences = create(() => NOTHING)
const { setState, getState } = useAgentPreferences

let account: AccountScope | undefined
let stored: Promise<AgentPreferences> | undefined
/** Saves run one after the other, so that each builds on the one before. */
let lastSave: Promise<unknown> = Promise.resolve()
onStartFresh(forget)

function forget(): void {
  account = undefined
  stored = undefined
  lastSave = Promise.resolve()
  setState(NOTHING, true)
}

/** Reads what the account has chosen before, once. */
export async function loadAgentPreferences(): Promise<AgentPreferences | undefined> {
  const current = captureAccountScope()
  if (current !== account) {
    // The first reading may follow a choice, which must stay while it is being saved.
    if (account) forget()
    account = current
  }
  if (!current) return undefined
  stored ??= chartAgentApi.preferences(current.signal)
  try {
    const preferences = await stored
    if (isAccountScopeCurrent(current) && !getState().isSavingThinking) setState({ thinking: preferences.thinking })
    return preferences
  } catch {
    stored = undefined
    return undefined
  }
}

/** Who can answer. The service names models, and the page the rules that need none. */
export function modelsOf(policy: Pick<AgentCapabilities, 'models'> | undefined): AgentModel[] {
  const named = (model: AgentModel) =>
    model.id === BUILT_IN_MODEL_ID ? { ...model, displayName: t('chartAgent.model.builtIn') } : model
  return (policy?.models ?? []).map(named)
}

/** Who would answer a question now. */
export function selectedModelOf(
  policy: Pick<AgentCapabilities, 'models' | 'selectedModelId'> | undefined,
  choice = getState().choice,
): AgentModel | undefined {
  const models = modelsOf(policy)
  return models.find(({ id }) => id === choice) ?? models.find(({ id }) => id === policy?.selectedModelId)
}

/** Shows the choice at once, and takes it back when it could not be saved. */
export async function selectModel(model: AgentModel): Promise<void> {
  const before = getState().choice
  const answering = selectedModelOf(useAgentPolicy.getState().policy)
  setState({ choice: model.id, notice: '' })
  const isLatest = () => getState().choice === model.id
  try {
    await save(({ thinking }) => ({ modelId: model.id, thinking }))
    await refreshPolicy()
    // From here on the service's word counts, so a choice made on another device is followed.
    if (isLatest() && useAgentPolicy.getState().policy?.selectedModelId === model.id) setState({ choice: undefined })
  } catch (failure) {
    if (!isLatest()) return
    const isGone = agentErrorCodeOf(failure) === 'model_unavailable'
    const notice = isGone
      ? t('chartAgent.model.chosenUnavailable', { name: model.displayName })
      : t('chartAgent.model.saveFailed', { name: answering?.displayName ?? '' })
    setState({ choice: isGone ? undefined : before, notice })
    if (isGone) void refreshPolicy()
  }
}

export async function setThinking(thinking: ThinkingMode): Promise<void> {
  const before = getState().thinking
  const current = captureAccountScope()
  if (!current || getState().isSavingThinking || thinking === before) return
  // Another account may have signed in meanwhile, and has a choice of its own.
  const counts = () => isAccountScopeCurrent(current)
  setState({ thinking, isSavingThinking: true, notice: '' })
  try {
    await save(({ modelId }) => ({ modelId, thinking }))
  } catch {
    if (counts()) setState({ thinking: before, notice: t('chartAgent.thinking.saveFailed') })
  } finally {
    if (counts()) setState({ isSavingThinking: false })
  }
}

/** The built-in rules take over from a model that can't answer, until the user chooses again. Nothing is saved. */
export function fallBackToDefault(reason: 'unavailable' | 'unavailable_one_click' = 'unavailable'): void {
  const { policy } = useAgentPolicy.getState()
  const gone = selectedModelOf(policy)
  const fallback = modelsOf(policy).find(({ id }) => id === BUILT_IN_MODEL_ID)
  if (!fallback || fallback.id === gone?.id) return
  const names = { name: gone?.displayName ?? '', fallback: fallback.displayName }
  const key = reason === 'unavailable' ? 'unavailableFallback' : 'oneClickUnavailableFallback'
  setState({ choice: fallback.id, notice: t(`chartAgent.model.${key}`, names) })
}

export function clearNotice(): void {
  setState({ notice: '' })
}

/** Both preferences are sent together, and another tab or device may have changed the other one. */
async function save(change: (stored: AgentPreferences) => AgentPreferences): Promise<void> {
  const current = captureAccountScope()
  const saving = lastSave.then(async () => {
    stored = undefined
    const preferences = await loadAgentPreferences()
    if (!current || !preferences || !isAccountScopeCurrent(current))
      throw new Error('The preferences could not be read.')
    stored = Promise.resolve(await chartAgentApi.savePreferences(change(preferences), current.signal))
  })
  lastSave = saving.catch(() => {})
  await saving
}
