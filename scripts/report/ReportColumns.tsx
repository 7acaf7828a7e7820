import { useState, type ReactNode } from 'react'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import './report.css'

/** Below this, three columns would leave the curves too little room. */
const NARROW_BELOW_PX = 920

export interface ReportPage {
  key: string
  title: string
  count?: number
  /** Shown beside the tabs while the page is open. */
  meta?: string
  content: ReactNode
}

export interface ReportColumn extends ReportPage {
  /** The content brings tabs of its own, which stand in place of the title. */
  hasOwnHead?: boolean
}

/** A report's three columns: side by side, or as tabs where there is no room for that. */
export function ReportColumns({ label, columns }: { label: string; columns: ReportColumn[] }) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const isNarrow = useBoxFact(element, ({ width }) => width > 0 && width < NARROW_BELOW_PX)
  return (
    <div ref={setElement} className="report-columns" data-narrow={isNarrow || undefined}>
      {isNarrow ? (
        <ReportTabs label={label} pages={columns} />
      ) : (
        columns.map((column) => (
          <section key={column.key} aria-label={column.title} className="report-column">
            {!column.hasOwnHead && (
              <h3 className="report-head">
                <PageTitle page={column} />
              </h3>
            )}
            <div className="report-page">{column.content}</div>
          </section>
        ))
      )}
    </div>
  )
}

/** Only the open page is mounted. When it goes, the first one opens and stays open. */
export function ReportTabs({ label, pages }: { label: string; pages: ReportPage[] }) {
  const [chosenKey, setChosenKey] = useState(pages[0]!.key)
  const open = pages.find(({ key }) => key === chosenKey) ?? pages[0]!
  if (open.key !== chosenKey) setChosenKey(open.key)
  return (
    <Tabs value={open.key} onValueChange={setChosenKey} className="report-tabs">
      <div className="report-head">
        <TabList aria-label={label}>
          {pages.map((page) => (
            <Tab key={page.key} value={page.key}>
              <PageTitle page={page} />
            </Tab>
          ))}
        </TabList>
        {open.meta && <span className="report-head__meta">{open.meta}</span>}
      </div>
      {pages.map(({ key, content }) => (
        <TabPanel key={key} value={key} unmountWhenInactive className="report-page">
          {content}
        </TabPanel>
      ))}
    </Tabs>
  )
}

function PageTitle({ page: { title, count } }: { page: ReportPage }) {
  return (
    <>
      {title} {count !== undefined && <span className="report-dim">{formatCount(count)}</span>}
    </>
  )
}

interface FactProps {
  label: string
  value: string
  note?: string | false
  /** Stands out among the others. */
  isKey?: boolean
  /** Gives the value the colour of a rise or a fall. */
  sign?: 1 | -1
}

/** One line of a `dl` in the result column. */
export function Fact({ label, value, note, isKey, sign }: FactProps) {
  return (
    <div className="report-fact" data-key={isKey}>
      <dt>{label}</dt>
      {note && <dd className="report-fact__note">{note}</dd>}
      <dd data-sign={sign}>{value}</dd>
    </div>
  )
}
