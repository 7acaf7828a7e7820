/*
 * Lists the preset questions of the scene in the menu state and hands the clicked one to
 * `openAskAi`. `Questions` is keyed by `openId`, so a new opening mounts it afresh and works out
 * its anchor again. An empty fixed span, portalled into the body, stands at the anchor, and
 * `MenuOrSheet` is placed against it. A click closes the menu first and then asks with the same
 * options plus an intent.
 */
import { PencilLine } from 'lucide-react'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { entryDataKindLabel } from '#agent/asking/data/entryDataKindLabel.ts'
import { openAskAi, type AskAiMenuState } from '#agent/asking/entry/askAi.ts'
import { askSceneOf, presetQuestionText } from '#agent/asking/entry/askScenes.ts'
import { useAskAiMenu } from '#agent/asking/entry/useAskAiMenu.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import './AskAiMenu.css'

/** Without an anchor the menu stands near the top of the window, in its middle. */
const FREE = { halfWidth: 160, top: 120, margin: 8 }

/** The questions of a scene. The chosen one goes into the agent's composer, where the user can still change it. */
export function AskAiMenu({ onClose }: { onClose: () => void }) {
  const menu = useAskAiMenu()
  return menu && <Questions key={menu.openId} menu={menu} onClose={onClose} />
}

function Questions({ menu, onClose }: { menu: AskAiMenuState; onClose: () => void }) {
  const { t } = useI18n()
  const anchorRef = useRef<HTMLSpanElement>(null)
  const [anchorStyle] = useState(() => anchorStyleOf(menu.anchor))
  // The intent is asked with the options of this opening, but without its id and anchor, which
  // concern the menu alone.
  const { openId: _openId, anchor: _anchor, ...options } = menu
  const { scene, values, prompt, mentions, data } = menu
  // The subject line is taken from the 'custom' question, which is also the last item of the menu.
  const { subject } = presetQuestionText(scene, 'custom', values, { prompt, mentions })
  const kindKey = data && entryDataKindLabel(data)
  const ask = (intent: string) => () => {
    onClose()
    openAskAi({ ...options, intent })
  }
  return (
    <>
      {createPortal(<span ref={anchorRef} style={{ position: 'fixed', ...anchorStyle }} />, document.body)}
      <MenuOrSheet
        anchorRef={anchorRef}
        isOpen
        onClose={onClose}
        placement="bottom-start"
        label={t('askAi.menu.title')}
      >
        <p className="ask-menu__subject">
          {subject}
          {kindKey && <span>{t('askAi.menu.withData', { kind: t(kindKey) })}</span>}
        </p>
        {askSceneOf(scene)?.presets.map(({ intent }) => (
          <MenuItem
            key={intent}
            label={presetQuestionText(scene, intent, values, { prompt, mentions }).ask}
            onClick={ask(intent)}
          />
        ))}
        <MenuSeparator />
        <MenuItem icon={<Icon icon={PencilLine} />} label={t('askAi.menu.custom')} onClick={ask('custom')} />
      </MenuOrSheet>
    </>
  )
}

function anchorStyleOf(anchor: AskAiMenuState['anchor']) {
  const zoom = readZoomFactor()
  // A window 1000 wide gives 500 - 160 = 340. One of 300 would give -10, so the margin of 8 holds.
  // With a zoom factor of 1.25, the 340 becomes a `left` of 272.
  const x = anchor?.x ?? Math.max(FREE.margin, window.innerWidth / 2 - FREE.halfWidth)
  const { y = FREE.top, width = 0, height = 0 } = anchor ?? {}
  return { left: x / zoom, top: y / zoom, width: width / zoom, height: height / zoom }
}
