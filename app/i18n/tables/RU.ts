import type { TranslationTable } from '../TRANSLATIONS.ts';

export const RU: TranslationTable = {
  Cancel: 'Отмена',
  Save: 'Сохранить',
  Delete: 'Удалить',
  Close: 'Закрыть',
  Settings: 'Настройки',
  'Search Messages': 'Поиск сообщений',
  'Type your message here': 'Введите сообщение',
  Stop: 'Остановить',
  Copy: 'Копировать',
  Edit: 'Изменить',
};
