/*
 * Shows the same four tabs twice, once horizontal and once vertical. Both sets are controlled by
 * one page state, so a selection in either moves the other as well.
 */
import { useState } from 'react'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { Section } from '#showcase/kit/layout.tsx'
import { useWords } from '#showcase/kit/useWords.ts'

/**
 * Each entry is a tab's value and also the key of its text in the words, so a new page needs an
 * entry there too. The 'note' tab is disabled but still has a panel.
 */
const PAGES = ['inputs', 'style', 'note', 'visibility'] as const

export function TabSets() {
  const words = useWords()
  const [page, setPage] = useState('inputs')
  return (
    <Section title="Tabs">
      {(['horizontal', 'vertical'] as const).map((orientation) => (
        <Tabs key={orientation} orientation={orientation} value={page} onValueChange={setPage}>
          <TabList aria-label={`Settings, ${orientation}`}>
            {PAGES.map((value) => (
              <Tab key={value} value={value} disabled={value === 'note'}>
                {words[value]}
              </Tab>
            ))}
          </TabList>
          {PAGES.map((value) => (
            <TabPanel key={value} value={value} className="kit-tab-text">
              {words.average} · {words[value]}
            </TabPanel>
          ))}
        </Tabs>
      ))}
    </Section>
  )
}
