/** The log window. */
import { showWindowPage } from '../../createPageApp'
import PageLog from './PageLog.vue'

void showWindowPage({ name: 'log', title: 'nav.log', page: PageLog })
