/** Zip archives for pages that have no process of their own. */
import type { MiscRequests } from '../contract/request'
import { getZipFileContent, unzip } from '../service/zip'
import { answer } from './channels'

answer<MiscRequests>({
  'misc:getZipFileContent': (_from, zip, entry) => getZipFileContent(zip, entry),
  'misc:unzip': (_from, zip, folder) => unzip(zip, folder),
})
