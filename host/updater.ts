/** Whether the application looks for updates when it starts. */
import type { UpdaterRequests } from '../contract/request'
import { answer } from './channels'
import { config } from './config'

answer<UpdaterRequests>({
  'updater:getCheckAtLaunch': () => config.get('updaterCheckAtLaunch', 'yes'),
  'updater:setCheckAtLaunch': (_from, value) => config.set('updaterCheckAtLaunch', value),
})
