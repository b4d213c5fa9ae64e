/*
 * Lists the mini-apps that can be added, first as a row of featured cards and then in sections,
 * and opens a details panel for the selected one. An AppBrowser object holds the install state for
 * each app, keyed by screen name, and every card, row and panel reads from that same record.
 * Adding goes through one of two paths: straight to the installation, or through the details when
 * the app's data has a licence. The details panel is shown exactly while an app is selected.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { ListRow } from '../../components/layout/ListRow.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { APP_SECTIONS, AppBrowser, FEATURED_APPS } from '../../services/apps/AppBrowser.ts';
import { licencesOfArchive } from '../../services/downloads/downloadSources.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { AppDetails } from './AppDetails.tsx';
import { FeaturedCard } from './FeaturedCard.tsx';
import { InstallControl } from './InstallControl.tsx';

/**
 * Time between closing the details and moving to the app's screen.
 */
const LEAVE_AFTER_MS = 100;

/** All mini-apps, which can be installed here. */
export default function BrowseAppsScreen({ navigation, route }: ScreenProps<'BrowseAppsScreen'>) {
  const [browser] = useState(() => new AppBrowser());
  // An app without an entry here has no install state, and its control then offers the add button.
  // A blockedReason in the entry replaces the tagline in the list.
  const states = useStore(browser.states);
  // The route parameter is read on the first render only, so a later change of it doesn't switch
  // the selection.
  const [selected, selectApp] = useState(() => findApp(route.params?.showApp ?? ''));
  // The void drops the promise, because a focus effect may only return a cleanup function or
  // nothing. The states are read again on each focus, so changes made on another screen show up
  // after coming back.
  useFocusEffect(useCallback(() => void browser.readStates(), [browser]));
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);

  // The selection is cleared first, so the panel is gone before the navigation starts and isn't
  // there when the user returns.
  const goToApp = ({ screen }: MiniAppDefinition) => {
    selectApp(undefined);
    setTimeout(() => navigation.navigate(screen as 'SettingsScreen'), LEAVE_AFTER_MS);
  };
  // If enableApp answers with an app, that app's details open in place of the current selection.
  // Without an answer the selection stays as it is.
  const enable = async (app: MiniAppDefinition) => {
    const first = await browser.enableApp(app);
    if (first) selectApp(first);
  };
  /** If the data has a licence, the details open first, because the user must see it before the download. */
  const add = (app: MiniAppDefinition) =>
    licencesOfArchive(app.additional_download_filename).length ? selectApp(app) : void enable(app);
  // Cards and rows share this control, so a featured app behaves the same in both places. The
  // details panel calls enable directly instead: going through add would merely select a licensed
  // app again and never start its download.
  const control = (app: MiniAppDefinition) => (
    <InstallControl app={app} state={states[app.screen]} onAdd={() => add(app)} />
  );
  return (
    <Screen picture="dark_bg.jpg" cover={0.85}>
      <Header title={t('Browse Apps')} onBack={navigation.goBack} />
      <Body>
        <HorizontalScroller contentContainerStyle={styles.featured} style={styles.wide}>
          {FEATURED_APPS.map((app) => (
            <FeaturedCard key={app.screen} app={app} control={control(app)} onPress={() => selectApp(app)} />
          ))}
        </HorizontalScroller>
        {APP_SECTIONS.map(({ title, apps }) => (
          <Section key={title} title={t(title)} gap={14}>
            {apps.map((app) => (
              <ListRow
                key={app.screen}
                picture={<AppIcon source={app.icon} size={54} />}
                title={t(app.name)}
                lines={2}
                aside={app.additional_download_bytes ? formatBytes(app.additional_download_bytes) : undefined}
                text={t(states[app.screen]?.blockedReason ?? app.tagline)}
                onPress={() => selectApp(app)}
              >
                {control(app)}
              </ListRow>
            ))}
          </Section>
        ))}
      </Body>
      {selected ? (
        <AppDetails
          app={selected}
          state={states[selected.screen]}
          onAdd={() => void enable(selected)}
          onOpen={() => goToApp(selected)}
          onClose={() => selectApp(undefined)}
        />
      ) : null}
    </Screen>
  );
}

/**
 * The negative margin and the inner padding have the same size, so the first card still starts
 * where the other content does while the row scrolls to the edges.
 */
const styles = StyleSheet.create({
  // As wide as the screen.
  wide: { marginHorizontal: -space.xl },
  featured: { gap: space.m, paddingHorizontal: space.xl },
});
