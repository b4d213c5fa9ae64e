import type { TranslationTable } from '../TRANSLATIONS.ts';

export const JA: TranslationTable = {
  Cancel: 'キャンセル',
  Save: '保存',
  Delete: '削除',
  Close: '閉じる',
  Settings: '設定',
  'Search Messages': 'メッセージを検索',
  'Type your message here': 'ここにメッセージを入力',
  Stop: '停止',
  Copy: 'コピー',
  Edit: '編集',
};
