import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

type Level = 'polite' | 'assertive'

interface Announcement {
  text: string
  /** Grows with each announcement, so that the same text said twice is heard twice. */
  sequence: number
}

const NOTHING_SAID: Record<Level, Announcement | null> = { polite: null, assertive: null }

const announcements = createStore(() => NOTHING_SAID)
storeStartsFresh(announcements)

/** Has a screen reader say something about an answer. "assertive" interrupts what it is reading. */
export function announceToAgent(text: string, level: Level = 'polite'): void {
  const { polite, assertive } = announcements.getState()
  const sequence = Math.max(polite?.sequence ?? 0, assertive?.sequence ?? 0) + 1
  announcements.setState({ [level]: { text, sequence } })
}

/** Mounted once, in the panel. */
export function ChartAgentAnnouncer() {
  const said = useStore(announcements)
  return (
    <div className="sr-only" data-agent-announcer>
      {(['polite', 'assertive'] as const).map((level) => (
        <div key={level} aria-live={level} aria-atomic>
          {said[level] && <p key={said[level].sequence}>{said[level].text}</p>}
        </div>
      ))}
    </div>
  )
}
