/*
 * Lists the themes of THEME_IDS as radio choices under a heading, each with a small drawing in its
 * own colours. The checked one follows the theme store, and a click closes the menu first and then
 * writes the new theme to that store.
 */
import { withLabel } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { THEME_IDS, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { ChoiceItem } from '#workbench/controls/ChoiceItem.tsx'
import type { MenuProps } from '#workbench/places/rows.ts'

export function ThemePicker({ onClose }: MenuProps) {
  const { t } = useI18n()
  const currentTheme = useThemeStore((state) => state.currentTheme)
  const choose = (id: ThemeId) => {
    onClose()
    // The action is fetched at the click, so only currentTheme makes the picker render again.
    useThemeStore.getState().setTheme(id)
  }
  return (
    <>
      <div className="menu-heading" aria-hidden>
        {t('chrome.themeColor')}
      </div>
      {THEME_IDS.map((id) => (
        <ChoiceItem
          key={id}
          kind="radio"
          isChecked={id === currentTheme}
          icon={<ThemePreview id={id} />}
          label={t(`theme.names.${id}`)}
          aria-label={withLabel(t(`theme.names.${id}`), t(`theme.descriptions.${id}`))}
          onClick={() => choose(id)}
        />
      ))}
    </>
  )
}

/** A small window in the theme's own colours: its bar, its rail and some content. */
function ThemePreview({ id }: { id: ThemeId }) {
  // Later paths cover earlier ones. On the 36 by 24 background lies an L, 6 units high along the
  // top and 7 wide at the left, and a faint line one unit thick follows its inner edge.
  const { background, backgroundSecondary, highlight, text } = THEMES[id].colors
  return (
    <svg className="theme-preview" width="36" height="24" viewBox="0 0 36 24">
      <path d="M0 0h36v24H0z" fill={background} />
      <path d="M0 0h36v6H7v18H0z" fill={backgroundSecondary} />
      <path d="M0 5h36v1H7v18H6V6H0z" fill={text} opacity="0.16" />
      <path d="M11 10h20v2H11z" fill={text} />
      <path d="M11 16h11v3H11z" fill={highlight} />
    </svg>
  )
}
