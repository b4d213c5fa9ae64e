import type { TranslationTable } from '../TRANSLATIONS.ts';

export const PT: TranslationTable = {
  Cancel: 'Cancelar',
  Save: 'Salvar',
  Delete: 'Excluir',
  Close: 'Fechar',
  Settings: 'Configurações',
  'Search Messages': 'Buscar mensagens',
  'Type your message here': 'Digite sua mensagem aqui',
  Stop: 'Parar',
  Copy: 'Copiar',
  Edit: 'Editar',
};
