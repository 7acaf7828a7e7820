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
  const stay = () => {
    clearTimeout(end)
    end = undefined
  }
  const endAfter = (delayMs: number) => {
    clearTimeout(end)
    end = setTimeout(() => shell.exit(0), delayMs)
  }
  shell.on('quit-asks', () => end && endAfter(MAX_ANSWER_MS))
  shell.on('quit-refused', stay)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    source.on(signal, () => {
      if (end) return
      endAfter(MAX_SAVING_MS)
      shell.quit()
    })
  }
}
