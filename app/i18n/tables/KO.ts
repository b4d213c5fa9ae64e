import type { TranslationTable } from '../TRANSLATIONS.ts';

export const KO: TranslationTable = {
  Cancel: '취소',
  Save: '저장',
  Delete: '삭제',
  Close: '닫기',
  Settings: '설정',
  'Search Messages': '메시지 검색',
  'Type your message here': '여기에 메시지를 입력하세요',
  Stop: '중지',
  Copy: '복사',
  Edit: '편집',
};
