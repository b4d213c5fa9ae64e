import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Empty } from '../../../components/layout/Empty.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { Spinner } from '../../../components/pictures/Spinner.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { useTranslate } from '../../../components/text/useTranslate.ts';
import { VEYRA_API_URL } from '../../../config/services.ts';
import { buildAstrologerChat } from '../../../services/horoscopes/astrologer.ts';
import { Horoscopes } from '../../../services/horoscopes/Horoscopes.ts';
import { HoroscopePages } from './HoroscopePages.tsx';
import { HoroscopeSky } from './HoroscopeSky.tsx';

export default function HoroscopesScreen({ navigation }: ScreenProps<'HoroscopesScreen'>) {
  const { t } = useTranslation();
  const translate = useTranslate();
  const [horoscopes] = useState(() => new Horoscopes(translate));
  const { isBusy, error, pages } = useStore(horoscopes.state);
  useEffect(() => {
    if (VEYRA_API_URL) void horoscopes.load();
  }, [horoscopes]);
  useFocusEffect(useCallback(() => disableDrawerOnEntry(navigation), [navigation]));
  return (
    <Screen>
      <HoroscopeSky hasMoon={pages !== null} />
      <Header title={t('My Horoscopes')} onBack={navigation.goBack} />
      {!VEYRA_API_URL ? (
        <Empty icon="ph:moon-stars">{t('The stars are silent: no server for horoscopes is set up.')}</Empty>
      ) : isBusy ? (
        <Spinner />
      ) : error ? (
        <Empty icon="ph:warning-circle">
          {`${t('Sorry, there was an error fetching horoscope data. Please try again later. Error: ')}${error}`}
        </Empty>
      ) : null}
      {pages ? (
        <HoroscopePages
          horoscopes={horoscopes}
          pages={pages}
          onChat={(page) => navigation.navigate('ChatScreen', buildAstrologerChat(page))}
        />
      ) : null}
    </Screen>
  );
}
