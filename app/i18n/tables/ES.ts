import type { TranslationTable } from '../TRANSLATIONS.ts';

export const ES: TranslationTable = {
  Cancel: 'Cancelar',
  Save: 'Guardar',
  Delete: 'Eliminar',
  Close: 'Cerrar',
  Settings: 'Ajustes',
  'Search Messages': 'Buscar mensajes',
  'Type your message here': 'Escribe tu mensaje aquí',
  Stop: 'Detener',
  Copy: 'Copiar',
  Edit: 'Editar',
};
