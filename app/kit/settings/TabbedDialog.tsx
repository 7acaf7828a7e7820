import { useSyncExternalStore, type ReactNode, type Ref } from 'react'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogDescription, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import './TabbedDialog.css'

/** The width at which a dialog that asks for it fills the window. */
const NARROW_QUERY = '(max-width: 767px)'

interface TabbedDialogProps<Id extends string> {
  title: string
  /** The description is only for screen readers. */
  description: string
  closeLabel?: string
  /** A single tab is shown without a list. */
  tabs: readonly { id: Id; label: string; icon: Glyph }[]
  value: Id
  onValueChange: (id: Id) => void
  /** A quiet line at the foot of the side bar. */
  footnote?: ReactNode
  className?: string
  ref?: Ref<HTMLDivElement>
  /** The content of the chosen tab. */
  children: ReactNode
}

/** The content of a `Dialog` that keeps its size from tab to tab. In a narrow window the tabs move above the page. */
export function TabbedDialog<Id extends string>(props: TabbedDialogProps<Id>) {
  const { title, description, closeLabel, tabs, value, onValueChange, footnote, className, ref, children } = props
  const isNarrow = useSyncExternalStore(watchWidth, () => matchMedia(NARROW_QUERY).matches)
  return (
    <DialogContent size="lg" fillsNarrowWindow className={classNames('ks-tabbed-dialog', className)}>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        <DialogCloseButton label={closeLabel} />
      </DialogHeader>
      <DialogDescription className="sr-only">{description}</DialogDescription>
      <div ref={ref} className="ks-tabbed-dialog__body">
        {tabs.length === 1 ? (
          <div className="ks-tabbed-dialog__page">{children}</div>
        ) : (
          <Tabs value={value} onValueChange={onValueChange} orientation={isNarrow ? 'horizontal' : 'vertical'}>
            <TabList aria-label={title}>
              {tabs.map(({ id, label, icon }) => (
                <Tab key={id} value={id}>
                  <Icon icon={icon} />
                  {label}
                </Tab>
              ))}
            </TabList>
            <TabPanel key={value} value={value} className="ks-tabbed-dialog__page">
              {children}
            </TabPanel>
            {footnote && !isNarrow && <p className="ks-tabbed-dialog__footnote">{footnote}</p>}
          </Tabs>
        )}
      </div>
    </DialogContent>
  )
}

function watchWidth(onChange: () => void) {
  return listen(matchMedia(NARROW_QUERY), 'change', onChange)
}
