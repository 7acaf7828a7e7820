import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Dialog } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogCloseButton, DialogHeader, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { useGalleryStore, type GalleryTab } from './galleryStore.ts'
import { installGalleryScript, useInstallingMarker } from './installGalleryScript.ts'
import { BuiltinTemplatesTab } from './tabs/BuiltinTemplatesTab.tsx'
import { MyCustomScriptsTab } from './tabs/MyCustomScriptsTab.tsx'
import './ScriptGalleryModal.css'

export function ScriptGallery({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  const [tab, setTab] = useState<GalleryTab>(useGalleryStore((state) => state.request?.initialTab) ?? 'templates')
  const installing = useInstallingMarker()
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogContent size="lg" className="script-gallery" fillsNarrowWindow>
        <DialogHeader>
          <DialogTitle>{t('shellUi.globalModals.fallbackScriptGallery')}</DialogTitle>
          <DialogCloseButton />
        </DialogHeader>
        <Tabs value={tab} onValueChange={setTab} className="gallery-page">
          <TabList aria-label={t('shellUi.globalModals.fallbackScriptGallery')} className="script-gallery__tabs">
            <Tab value="templates">{t('accountUi.community.gallery.templates')}</Tab>
            <Tab value="myCustom">{t('accountUi.community.gallery.myCustom')}</Tab>
          </TabList>
          <TabPanel value={tab} className="gallery-page">
            {tab === 'myCustom' ? (
              <MyCustomScriptsTab />
            ) : (
              <BuiltinTemplatesTab installing={installing} onLoad={(id) => void installGalleryScript(id)} />
            )}
          </TabPanel>
        </Tabs>
      </DialogContent>
    </Dialog>
  )
}
