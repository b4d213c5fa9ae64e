import type { TranslationTable } from '../TRANSLATIONS.ts';

export const VI: TranslationTable = {
  Cancel: 'Hủy',
  Save: 'Lưu',
  Delete: 'Xóa',
  Close: 'Đóng',
  Settings: 'Cài đặt',
  'Search Messages': 'Tìm tin nhắn',
  'Type your message here': 'Nhập tin nhắn tại đây',
  Stop: 'Dừng',
  Copy: 'Sao chép',
  Edit: 'Chỉnh sửa',
};
