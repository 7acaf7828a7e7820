/*
 * Renders a script's source as an ordered list of lines inside a foldable section, with a button
 * that copies the source as it is. The parent owns the open state and the marked line, and the
 * component only reports a toggle. The lines come from a hook that splits the source at once and
 * swaps in coloured lines when the editor kit has produced them, so the list never waits for it.
 */
import { useEffect, useRef, useState } from 'react'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { themeModeOf } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { copyTextToClipboard } from '#app/platform/copyTextToClipboard.ts'
import { ensureCodeEditorReady } from '#scripts/editor/useScriptCodeEditor.ts'
import './PineCodeView.css'

interface PineCodeViewProps {
  source: string
  /** Counts from 1. It is marked, and brought into sight. */
  line?: number | undefined
  open: boolean
  onToggle: () => void
}

type ColoredLine = { text: string; color?: string | undefined }[]

/** A script's lines, in the colours of the studio. */
export function PineCodeView({ source, line: marked, open, onToggle }: PineCodeViewProps) {
  const { t } = useI18n()
  const lines = useColoredLines(source, open)
  const markedRef = useRef<HTMLLIElement>(null)
  useEffect(() => {
    // The ref is set only when a shown line has the marked number, so without a mark nothing
    // scrolls. Marking the same line twice while the section stays open doesn't scroll again.
    if (open) markedRef.current?.scrollIntoView({ block: 'center' })
  }, [open, marked])

  async function copy(): Promise<void> {
    if (await copyTextToClipboard(source)) notify.success(t('agentCards.pine.copied'))
    else notify.error(t('chartAgent.common.copyFailedHint'))
  }

  const label = [t('chartAgent.pine.viewCode'), t('agentCards.pine.lines', { count: lines.length })].join(' · ')
  return (
    <FoldSection label={label} open={open} onToggle={onToggle}>
      <ol className="pine-code">
        {lines.map((line, index) => (
          <li key={index} {...(marked === index + 1 && { ref: markedRef, 'aria-current': true })}>
            {line.map(({ text, color }, at) => (
              <span key={at} style={{ color }}>
                {text}
              </span>
            ))}
          </li>
        ))}
      </ol>
      <Button size="sm" variant="ghost" onClick={() => void copy()}>
        {t('agentCards.pine.copyCode')}
      </Button>
    </FoldSection>
  )
}

/** The colours follow once the editor's code has loaded, and only for whoever looks. */
function useColoredLines(source: string, isShown: boolean): ColoredLine[] {
  const isDark = useThemeStore(({ currentTheme }) => !themeModeOf(currentTheme).includes('light'))
  const [colored, setColored] = useState<{ source: string; isDark: boolean; lines: ColoredLine[] }>()
  useEffect(() => {
    if (!isShown) return undefined
    let isCurrent = true
    void ensureCodeEditorReady().then((kit) => {
      // A kit that comes back empty leaves the plain lines in place. The flag drops a result that
      // arrives after the source, the theme or the fold has changed.
      if (kit && isCurrent) setColored({ source, isDark, lines: kit.colorPineLines(source, isDark) })
    })
    return () => {
      isCurrent = false
    }
  }, [source, isShown, isDark])
  // Colours count only for the source and theme they were made for. After either changes, the
  // plain lines show until new colours arrive, so the text is never that of an earlier source.
  if (colored?.source === source && colored.isDark === isDark) return colored.lines
  return source.split('\n').map((text) => [{ text }])
}
