/*
 * Waits for the device to open a calendar event, shows it in a dialog and acts on the button that
 * the user presses. Deletion goes back to the device; the file comes with the event and is
 * downloaded from a temporary address.
 */
import { Button } from '../../design/Button.tsx';
import { Dialog } from '../../design/Dialog.tsx';
import { t } from '../../design/translation.ts';
import type { Calendar, CalendarEvent } from '../ports/calendar.ts';
import type { CalendarPageSide } from '../ports/pageSide.ts';
import { ask } from './dialogs/overlay.tsx';
import { download } from './download.ts';

/** Shows an event of the phone's calendar and offers it as a file for the user's own calendar. */
export function showOpenedEvents(device: Calendar & CalendarPageSide): void {
  device.on('open', async ({ id, event, file }) => {
    const message = [timeText(event), event.notes].filter(Boolean).join('\n\n');
    // Closing the dialog and the Close button both answer null, which changes nothing.
    const wanted = await ask<'file' | 'deletion' | null>((answer) => (
      <Dialog
        title={event.title}
        message={message}
        onClose={() => answer(null)}
        actions={
          <>
            <Button share kind="danger" onPress={() => answer('deletion')}>
              {t('Delete')}
            </Button>
            <Button share kind="quiet" onPress={() => answer(null)}>
              {t('Close')}
            </Button>
            <Button share onPress={() => answer('file')}>
              {t('Add to Calendar')}
            </Button>
          </>
        }
      />
    ));
    if (wanted === 'deletion') await device.deleteEvent(id);
    if (wanted !== 'file') return;
    const address = URL.createObjectURL(new Blob([file.text], { type: 'text/calendar' }));
    download(address, file.name);
    // The browser may still be reading the address after the click, so it is released a minute
    // later. Without this the page would keep the file in memory.
    setTimeout(() => URL.revokeObjectURL(address), 60_000);
  });
}

function timeText({ start, end, allDay }: CalendarEvent): string {
  const format = new Intl.DateTimeFormat(
    document.documentElement.lang || undefined,
    allDay ? { dateStyle: 'full' } : { dateStyle: 'medium', timeStyle: 'short' },
  );
  // An end before the start counts as the start: 2000 to 1000 is formatted as 2000 to 2000, a
  // single time.
  return format.formatRange(start, Math.max(start, end));
}
