import type { TranslationTable } from '../TRANSLATIONS.ts';

export const PL: TranslationTable = {
  Cancel: 'Anuluj',
  Save: 'Zapisz',
  Delete: 'Usuń',
  Close: 'Zamknij',
  Settings: 'Ustawienia',
  'Search Messages': 'Szukaj wiadomości',
  'Type your message here': 'Wpisz tutaj wiadomość',
  Stop: 'Zatrzymaj',
  Copy: 'Kopiuj',
  Edit: 'Edytuj',
};
