import { useEffect } from 'react'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'

/** Keeps topics of the business events subscribed while the component is mounted and `enabled` is not false. */
export function useNewsTopicSubscription(topics: readonly string[], { enabled = true } = {}): void {
  const key = topics
    .map((topic) => topic.trim())
    .filter(Boolean)
    .sort()
    .join('\n')
  useEffect(() => {
    if (!enabled || !key) return
    const wanted = key.split('\n')
    realtimeDataManager.subscribeTopics(wanted)
    return () => realtimeDataManager.unsubscribeTopics(wanted)
  }, [enabled, key])
}
