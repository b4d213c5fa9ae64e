const GROUP = '[role=radiogroup], [role=listbox], [role=menu], [role=tablist]';
const ITEM = ':is([role=radio], [role=option], [role=menuitem], [role=tab]):not([aria-disabled=true])';
const CHOSEN = '[aria-checked=true], [aria-selected=true]';

/**
 * Moves the focus in radio groups, lists, menus and tabs with the arrow keys, Home and End. Each group is one tab stop.
 */
export function handleArrowKeys(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.altKey || event.ctrlKey || event.metaKey) return;
      if (event.key === 'Tab') document.querySelectorAll(GROUP).forEach(keepOneStop);
      else move(event);
    },
    { capture: true },
  );
}

const itemsOf = (group: Element) => [...group.querySelectorAll<HTMLElement>(ITEM)];

function keepOneStop(group: Element): void {
  const items = itemsOf(group);
  const stop =
    items.find((item) => item === document.activeElement) ?? items.find((item) => item.matches(CHOSEN)) ?? items[0];
  for (const item of items) item.tabIndex = item === stop ? 0 : -1;
}

function move(event: KeyboardEvent): void {
  const item = document.activeElement;
  const group = item?.matches(ITEM) && item.closest(GROUP);
  if (!group) return;
  const items = itemsOf(group);
  const goal = goalOf(event.key, items.indexOf(item as HTMLElement), items.length);
  if (goal === undefined) return;
  event.preventDefault();
  event.stopPropagation();
  items[goal]?.focus();
}

function goalOf(key: string, at: number, count: number): number | undefined {
  switch (key) {
    case 'ArrowDown':
    case 'ArrowRight':
      return (at + 1) % count;
    case 'ArrowUp':
    case 'ArrowLeft':
      return (at + count - 1) % count;
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return undefined;
  }
}
