import type { TranslationTable } from '../TRANSLATIONS.ts';

export const ZH: TranslationTable = {
  Cancel: '取消',
  Save: '保存',
  Delete: '删除',
  Close: '关闭',
  Settings: '设置',
  'Search Messages': '搜索消息',
  'Type your message here': '在此输入消息',
  Stop: '停止',
  Copy: '复制',
  Edit: '编辑',
};
