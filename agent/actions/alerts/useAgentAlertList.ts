import { useEffect, useState } from 'react'
import { describeAgentError } from '#agent/service/agentErrors.ts'
import { t } from '#app/i18n/i18n.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { loadAgentAlerts, setAlertEnabledFromAgent, type AgentAlertList } from './agentAlertList.ts'

interface Preview {
  id: string
  /** The state that the alert is to get. */
  enabled: boolean
}

/** The alerts of an instrument, and the change that the user is about to make. Another instrument needs a list of its own. */
export function useAgentAlertList(symbol: string) {
  const [list, setList] = useState<AgentAlertList>()
  const [preview, setPreview] = useState<Preview>()
  const [error, setError] = useState('')
  const [managing, setManaging] = useState(false)
  const [attempt, setAttempt] = useState(0)

  useEffect(
    () =>
      readThroughOutage(
        () => loadAgentAlerts(symbol),
        (loaded) => {
          setList(loaded)
          setError('')
        },
        (failure) => setError(describeAgentError(failure, t('chartAgent.errors.alertsUnavailable')).text),
      ),
    [symbol, attempt],
  )

  const refresh = () => {
    setError('')
    setAttempt(attempt + 1)
  }
  const confirm = async () => {
    const alert = list?.alerts.find(({ id }) => id === preview?.id)
    if (!alert || !preview || managing) return
    setManaging(true)
    setError('')
    try {
      setList(await setAlertEnabledFromAgent(list!, alert, preview.enabled))
    } catch (failure) {
      setError(describeAgentError(failure, t('chartAgent.errors.alertActionFailed')).text)
    }
    setPreview(undefined)
    setManaging(false)
  }
  return { list, preview, setPreview, error, managing, refresh, confirm }
}
