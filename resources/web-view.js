/**
 * Runs before the scripts of every page of the web within our windows. All that such a page can do is to say one of these
 * three things to the page of ours that shows it; nobody answers.
 */
{
  const say = window.velmoraSay
  delete window.velmoraSay
  const offer =
    operation =>
    (...args) =>
      say(JSON.stringify([operation, args]))
  if (window === window.top) {
    window.$mapi = {
      app: { setRenderAppEnv: offer('$mapi.app.setRenderAppEnv') },
      user: { openWebUrl: offer('$mapi.user.openWebUrl') },
    }
    window.__page = { ipcSendToHost: offer('__page.ipcSendToHost') }
  }
}
