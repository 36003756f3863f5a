/** The router of the main window. The page comes from a file, so the route stands behind the "#" of its address. */
import { createRouter, createWebHashHistory } from 'vue-router'
import Main from '../layout/Main.vue'
import { pages } from './routes'

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    {
      path: '/',
      component: Main,
      props: { pages },
      children: pages.map(({ path, load }) => ({ path, component: load, alias: path === '/' ? '/home' : [] })),
    },
    // An address that leads nowhere would leave the window without its navigation.
    { path: '/:unknown(.*)', redirect: '/' },
  ],
})
