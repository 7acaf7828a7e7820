import { ChevronDown, ChevronRight } from 'lucide-react'
import { createContext, useId, useState, type ReactNode } from 'react'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import './settings.css'

/** The scope that the enclosing section has already named, so that its rows need not repeat it. */
export const SettingsScopeContext = createContext<string | undefined>(undefined)

interface SettingsSectionProps {
  title: string
  description?: ReactNode
  /** A tooltip on the title. */
  titleHint?: string
  /** Where the settings apply, as a text such as that of "settings.scope.device". */
  scope?: string
  /** The name by which `scrollToSettingKey` finds the section. */
  settingKey?: string
  collapsible?: boolean
  defaultOpen?: boolean
  /** True for a section inside another section. */
  sub?: boolean
  className?: string
  contentClassName?: string
  children: ReactNode
}

export function SettingsSection({
  title,
  description,
  titleHint,
  scope,
  settingKey,
  collapsible = false,
  defaultOpen = true,
  sub = false,
  className,
  contentClassName,
  children,
}: SettingsSectionProps) {
  const contentId = useId()
  const [isExpanded, setExpanded] = useState(defaultOpen)
  const name = (
    <>
      <Tooltip content={titleHint}>
        <span>{title}</span>
      </Tooltip>
      {scope && <Badge>{scope}</Badge>}
    </>
  )
  return (
    <section
      className={classNames('ks-settings-section', sub && 'ks-settings-section--sub', className)}
      data-setting-key={settingKey}
    >
      {collapsible ? (
        <Button
          variant="ghost"
          className="ks-settings-section__toggle"
          aria-expanded={isExpanded}
          aria-controls={contentId}
          iconRight={<Icon icon={isExpanded ? ChevronDown : ChevronRight} size="sm" />}
          onClick={() => setExpanded(!isExpanded)}
        >
          <span className="ks-settings-section__title">{name}</span>
          {description && <span className="ks-setting-note">{description}</span>}
        </Button>
      ) : (
        <div className="ks-settings-section__heading">
          <h3 className="ks-settings-section__title">{name}</h3>
          {description && <p className="ks-setting-note">{description}</p>}
        </div>
      )}
      {(isExpanded || !collapsible) && (
        <div id={contentId} className={contentClassName}>
          <SettingsScopeContext value={scope}>{children}</SettingsScopeContext>
        </div>
      )}
    </section>
  )
}
