/**
 * The place for a new text: empty states, messages, labels that `shared.ts` and `pages.ts` lack. Host and pages look
 * here last. One row a text, `'group.name': ['English', '中文']`, sorted by key.
 */
import type { TextRows } from './find'

// One row a line, however long, so that a search for a key or a text shows both languages.
// prettier-ignore
export const ownTexts = {
  'media.play': ['Play', '播放'],
  'media.position': ['Position', '播放位置'],
  'media.shrink': ['Zoom Out', '缩小'],
  'page.feedback.title': ['Feedback', '工单反馈'],
  'page.log.title': ['Log', '日志'],
  'page.monitor.title': ['Monitor', '监听'],
  'page.user.title': ['User Center', '用户中心'],
  'setup.accessibility.desc': ['Allow Velmora to use the accessibility features of this computer', '允许 Velmora 使用本机的辅助功能'],
  'setup.accessibility.step': ['Open System Settings > Privacy & Security > Accessibility and turn on Velmora', '打开系统设置 > 隐私与安全性 > 辅助功能，开启 Velmora'],
  'setup.accessibility.title': ['Accessibility', '辅助功能'],
  'setup.screen.desc': ['Allow Velmora to record the screen of this computer', '允许 Velmora 录制本机屏幕'],
  'setup.screen.step': ['Open System Settings > Privacy & Security > Screen Recording and turn on Velmora', '打开系统设置 > 隐私与安全性 > 屏幕录制，开启 Velmora'],
  'setup.screen.title': ['Screen Recording', '屏幕录制'],
  'voice.microphone': ['Microphone', '麦克风'],
  'voice.recordStop': ['Stop Recording', '停止录制'],
  'window.maximize': ['Maximize', '最大化'],
  'window.minimize': ['Minimize', '最小化'],
} satisfies TextRows
