// Marks the stages of the start on the performance timeline, where the browser's tools and the bench read them.

const PREFIX = 'kestrune:startup:'

type Stage = 'renderer-init' | 'bootstrap-ready' | 'app-ready'

interface StartupMarks {
  markBootstrapReady: () => void
  markAppReady: () => void
}

let pageMarks: StartupMarks | undefined

export function getStartupMarks(): StartupMarks {
  if (!pageMarks) {
    pageMarks = createStartupMarks(globalThis.performance)
    window.addEventListener('kestrune:bootstrap-ready', pageMarks.markBootstrapReady, { once: true })
  }
  return pageMarks
}

/** Each stage is marked once, and measured from the navigation and from every stage before it. */
export function createStartupMarks(timeline: Pick<Performance, 'mark' | 'measure'> | undefined): StartupMarks {
  const reached: Stage[] = []
  function reach(stage: Stage): void {
    if (!timeline || reached.includes(stage)) return
    const end = PREFIX + stage
    const measure = (from: string, start: string | number) =>
      attempt(() => timeline.measure(`${PREFIX}${from}-to-${stage}`, { start, end }))
    attempt(() => timeline.mark(end))
    if (stage !== 'renderer-init') measure('navigation', 0)
    for (const earlier of reached) if (earlier !== 'app-ready') measure(earlier, PREFIX + earlier)
    reached.push(stage)
  }
  reach('renderer-init')
  return { markBootstrapReady: () => reach('bootstrap-ready'), markAppReady: () => reach('app-ready') }
}

function attempt(record: () => unknown): void {
  try {
    record()
  } catch {
    // A timeline that refuses an entry must not stop the start.
  }
}
