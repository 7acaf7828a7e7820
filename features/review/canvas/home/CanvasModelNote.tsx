/*
 * Offers the agent's model picker in the bar of the canvases and tells when the selected model is
 * one that the canvas library lists as slow. Policy and choice come from stores shared with the
 * agent, the slow models from a library reading of its own. All three are requested on mount.
 */
import { useEffect, useState } from 'react'
import {
  clearNotice,
  loadAgentPreferences,
  modelsOf,
  selectedModelOf,
  useAgentPreferences,
} from '#agent/models/agentPreferences.ts'
import { ModelPicker } from '#agent/models/ModelPicker.tsx'
import { refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { reviewCanvasApi } from '#features/review/canvas/reviewCanvasApi.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

/** Who writes the answers of canvases: the same model that answers the agent's questions. */
export function CanvasModelNote() {
  const { t } = useI18n()
  const policy = useAgentPolicy((state) => state.policy)
  const { choice, notice } = useAgentPreferences()
  // Empty until the library is read, so no model is refused before then.
  const [{ slowModels, modelInstead }, setLibrary] = useState<{ slowModels: string[]; modelInstead: string | null }>({
    slowModels: [],
    modelInstead: null,
  })
  useEffect(() => {
    // While the agent's panel is closed, both may still be those of another account.
    void refreshPolicy()
    void loadAgentPreferences()
    // Without a library the home says so itself.
    return readThroughOutage(() => reviewCanvasApi.library(), setLibrary)
  }, [])
  // Cleared as soon as it is shown, so that a later mount does not show the same notice again.
  useEffect(() => {
    if (!notice) return
    notify.warning(notice)
    clearNotice()
  }, [notice])

  const models = modelsOf(policy)
  const selected = selectedModelOf(policy, choice)
  const isSlow = selected && slowModels.includes(selected.id)
  // Falls back to the bare id when the policy does not list that model. If the library names none,
  // this is null and the other text is shown.
  const instead = models.find(({ id }) => id === modelInstead)?.displayName ?? modelInstead
  return (
    <>
      <ModelPicker
        disabled={false}
        hasImages={false}
        note={t('aiCanvasHome.model.shared')}
        refusalOf={({ id }) => (slowModels.includes(id) ? t('aiCanvasHome.model.slow') : undefined)}
      />
      {isSlow && (
        <span role="status" className="canvas-muted">
          {instead ? t('aiCanvasHome.model.instead', { name: instead }) : t('aiCanvasHome.model.noneInstead')}
        </span>
      )}
    </>
  )
}
