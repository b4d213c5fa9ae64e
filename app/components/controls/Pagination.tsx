import { useState } from 'react';
import { View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { t } from '../../i18n/translation.ts';
import { LocalisedText } from '../text/LocalisedText.tsx';
import { sharedStyles } from '../theme/sharedStyles.ts';

interface Props {
  /** The current page, starting at 0. Without it, the component stores the page itself. */
  page?: number;
  totalPages: number;
  goToPage: (index: number) => void;
}

const GAP = '...';

/** Labels of the buttons: first and last page, current page with its neighbours, and gaps. */
export function pageLabels(index: number, totalPages: number): string[] {
  const current = index + 1;
  if (totalPages <= 5) return Array.from({ length: Math.max(totalPages, 0) }, (_, i) => String(i + 1));
  const first = Math.max(2, current - 1);
  const last = Math.min(totalPages - 1, current + 1);
  const middle = Array.from({ length: last - first + 1 }, (_, i) => String(first + i));
  return ['1', ...(first > 2 ? [GAP] : []), ...middle, ...(last < totalPages - 1 ? [GAP] : []), String(totalPages)];
}

export function Pagination({ page, totalPages, goToPage }: Props) {
  const [given, setGiven] = useState(page);
  const [selected, setSelected] = useState(page ?? 0);
  if (page !== given) {
    setGiven(page);
    if (page !== undefined) setSelected(page);
  }
  const go = (index: number) => () => {
    setSelected(index);
    goToPage(index);
  };
  const button = (label: string, name: string, index: number, current = false) => (
    <Press
      key={label}
      aria-label={name}
      aria-current={current ? 'page' : undefined}
      onPress={go(index)}
      style={[sharedStyles.paginationButton, current && sharedStyles.paginationButtonSelected]}
    >
      <LocalisedText style={sharedStyles.paginationText}>{label}</LocalisedText>
    </Press>
  );
  return (
    <View style={sharedStyles.paginationRow} role="navigation" aria-label={t('Pages')}>
      {button('<', t('First page'), 0)}
      {pageLabels(selected, totalPages).map((label, i) =>
        label === GAP ? (
          <LocalisedText key={`gap ${i}`} style={sharedStyles.paginationEllipses}>
            {label}
          </LocalisedText>
        ) : (
          button(label, t('Page {{number}}', { number: label }), Number(label) - 1, Number(label) === selected + 1)
        ),
      )}
      {button('>', t('Last page'), totalPages - 1)}
    </View>
  );
}
