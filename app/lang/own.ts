/**
 * The place for a new text: empty states, messages, labels that `shared.ts` and `pages.ts` lack. Host and pages look
 * here last. One row a text, `'group.name': ['English', '中文']`, sorted by key.
 */
import type { TextRows } from './find'

// One row a line, however long, so that a search for a key or a text shows both languages.
// prettier-ignore
export const ownTexts = {
  'empty.noAvatar': ['Add a video of a person. The person will say whatever you write', '添加一段人物视频，让 TA 说出你写的每一句话'],
  'error.ffmpegKilled': ['FFmpeg was ended before it had finished, perhaps because memory ran out. Please try again', 'FFmpeg 未完成就被终止，可能是内存不足，请重试'],
  'error.modelBusy': ['The model is busy. Please try again when its tasks have ended', '模型正忙，请在其任务结束后重试'],
  'error.modelConfigField': ['{path}: "{field}" must be of type {type}', '{path}：“{field}” 的类型应为 {type}'],
  'error.modelConfigUnreadable': ['{path} cannot be read: {reason}', '无法读取 {path}：{reason}'],
  'error.modelNameReserved': ['{path}: the name or version "{name}" is not allowed. It must not begin with "Cloud", nor hold a "|"', '{path}：名称或版本 “{name}” 不可用：不能以 “Cloud” 开头，也不能包含 “|”'],
  'error.modelServerGone': ['Model server not found. Add it again under "AI Models", or choose another one', '未找到模型服务，请在「AI模型」中重新添加，或选择其他模型'],
  'error.noPicture': ['No video can be read from this file: it is damaged or has no picture', '无法从此文件读取视频：文件已损坏或没有画面'],
  'error.noSound': ['No sound can be read from this file: it is damaged or has no sound', '无法从此文件读取声音：文件已损坏或没有声音'],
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
