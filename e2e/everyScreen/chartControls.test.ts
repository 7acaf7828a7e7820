/*
 * Examines the toolbar's chart group; toolbar.test.ts takes the other groups.
 */
import { readsWell } from './readsWell.ts'

readsWell('toolbar', '.top-toolbar__group[data-group="chart"]')
