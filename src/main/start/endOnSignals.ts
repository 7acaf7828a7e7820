import type { Shell } from '#src/main/shell/Shell.ts'

/** The pages may save what they hold. */
const MAX_SAVING_MS = 5000
/** A page with unsaved work asks its user first. After this long, nobody is there to answer. */
const MAX_ANSWER_MS = 60_000

/**
 * Ends the program in order when it is told to: by Ctrl+C, by the system, or by closing its terminal, which sends several
 * signals one after the other. Whoever answers the page's question with "Cancel" keeps the program.
 */
export function endOnSignals(shell: Shell, source: Pick<NodeJS.Process, 'on'> = process): void {
  let end: NodeJS.Timeout | undefined
  // The user may have begun to quit in the window, and be asked already when the signal comes.
  let waitMs = MAX_SAVING_MS
  const endLater = () => {
    clearTimeout(end)
    end = setTimeout(() => shell.exit(0), waitMs)
  }
  shell.on('quit-asks', () => {
    waitMs = MAX_ANSWER_MS
    if (end) endLater()
  })
  shell.on('quit-refused', () => {
    waitMs = MAX_SAVING_MS
    clearTimeout(end)
    end = undefined
  })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    source.on(signal, () => {
      if (end) return
      endLater()
      shell.quit()
    })
  }
}
