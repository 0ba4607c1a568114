/** The page on which the collection is exchanged with a phone. */
import { FileDown, FileUp, Wifi, WifiOff } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { type ExchangeTextKey, translateExchangeText1020 } from "../../texts/exchange";
import { useStore } from "../../ui/shell/base/store";
import type { ChoiceWords } from "../../ui/shell/root/open-choices";
import { ChangeLists } from "../sync/change-lists";
import { PanelMessage, PreviewHeading, SyncConflicts } from "../sync-values";
import { createPhoneExchange, type PhoneExchangeOptions } from "./phone-exchange";
import "./exchange-panel.css";

const PHONE_CHOICES: ChoiceWords = {
  question: "Alle Entscheidungen für diesen Austausch verwerfen?",
  atExit:
    "Deine Entscheidungen für den Austausch sind noch nicht übernommen. Beim Beenden gehen sie verloren.",
};

export function ExchangePanel1020(props: PhoneExchangeOptions) {
  const given = useRef(props);
  useEffect(() => {
    given.current = props;
  });
  const [exchange] = useState(() => createPhoneExchange(() => given.current));
  useEffect(() => exchange.open(), [exchange]);

  const { lang, blocked } = props;
  const { translateText } = props.root;
  const text = (key: ExchangeTextKey) => translateExchangeText1020(lang, key);
  const { busy, message, tone } = useStore(exchange.tasks.state, (state) => state);
  const { preview, session, addresses, address } = useStore(exchange.state, (state) => state);
  const disabled = busy || blocked;
  const mayStart = !disabled && preview === undefined;
  return (
    <div className="exchange-panel">
      <header>
        <h2>KF ↔ DI-Z</h2>
        <p className="quiet">{text("note")}</p>
      </header>
      <div className="panel-state" role="status" data-field-id1988={message ? 3349 : undefined}>
        {busy && <span className="spinner" />}
        {busy ? translateText("Bitte warten …") : message && <PanelMessage message={message} tone={tone} />}
      </div>
      {preview && (
        <section className="exchange-preview">
          <PreviewHeading>{text("preview")}</PreviewHeading>
          <ChangeLists
            changes={preview.counts}
            words={{ added: text("added"), edited: text("edited"), deleted: text("deleted") }}
          />
          <SyncConflicts
            conflicts={preview.conflicts}
            choices={preview.choices}
            titleOf={(conflict) => preview.conflicts.find(({ id }) => id === conflict.id)?.title}
            words={{
              deleted: text("deleted"),
              on: translateText("Ja"),
              off: translateText("Nein"),
              local: text("local"),
              remote: text("remote"),
            }}
            called={PHONE_CHOICES}
            numbers={{ local: { side: 3350, button: 3351 }, remote: { side: 3352, button: 3353 } }}
            disabled={busy}
            onChoose={exchange.choose}
          />
          <div className="row sync-decision">
            <button
              type="button"
              className="primary"
              data-field-id1988="3354"
              disabled={disabled || preview.conflicts.some(({ key }) => !Object.hasOwn(preview.choices, key))}
              onClick={exchange.apply}
            >
              {text("apply")}
            </button>
            <button type="button" data-field-id1988="3355" disabled={busy} onClick={exchange.cancel}>
              {text("cancel")}
            </button>
          </div>
        </section>
      )}
      <div className="exchange-ways">
        <section className="card stack">
          <h3>{translateText("WLAN")}</h3>
          {session ? (
            <dl className="exchange-session next" data-field-id1988="3341">
              <dt>{text("address")}</dt>
              <dd>{session.url}</dd>
              <dt>{text("code")}</dt>
              <dd>
                <b>{session.code}</b>
              </dd>
            </dl>
          ) : null}
          <p className="quiet">{text("network")}</p>
          {session && <p className="quiet">{text("firewall")}</p>}
          {addresses.length > 1 && (
            <label className="field exchange-address" data-field-id1988="3338">
              {text("address")}
              <select
                data-field-id1988="3339"
                value={address ?? addresses[0]?.address}
                disabled={busy || session !== undefined}
                onChange={({ target }) => exchange.state.set({ address: target.value })}
              >
                {addresses.map((entry) => (
                  <option key={entry.address} value={entry.address} data-field-key1988={entry.address}>
                    {entry.name} · {entry.address}
                  </option>
                ))}
              </select>
            </label>
          )}
          <div className="row">
            {session ? (
              <button type="button" data-field-id1988="3342" disabled={busy} onClick={exchange.stop}>
                <WifiOff aria-hidden />
                {text("stop")}
              </button>
            ) : (
              <button
                type="button"
                className={preview ? undefined : "primary"}
                data-field-id1988="3340"
                disabled={!mayStart}
                onClick={exchange.host}
              >
                <Wifi aria-hidden />
                {text("host")}
              </button>
            )}
          </div>
        </section>
        <section className="card stack">
          <h3>{translateText("Datei")}</h3>
          <p className="quiet">{text("attachments")}</p>
          <div className="row">
            <button type="button" data-field-id1988="3336" disabled={!mayStart} onClick={exchange.saveFile}>
              <FileDown aria-hidden />
              {text("save")}
            </button>
            <button type="button" data-field-id1988="3337" disabled={!mayStart} onClick={exchange.openFile}>
              <FileUp aria-hidden />
              {text("open")}
            </button>
          </div>
        </section>
      </div>
    </div>
  );
}
