/** One of every base control, in use. The test measures the themes on it; see README.md for how to look at it. */
import {
  ArrowLeft,
  CircleAlert,
  CircleCheck,
  Disc3,
  Heart,
  Info,
  Pencil,
  Plus,
  Trash2,
  TriangleAlert,
  X,
} from "lucide-react";

const RECORDS = [
  {
    title: "Ein langer Titel, der auf schmalen Fenstern umbricht",
    artist: "Trio Abendlicht",
    year: 1974,
    tracks: 12,
  },
  { title: "Нежность", artist: "Майя Кристалинская", year: 1967, tracks: 9 },
  { title: "Χάρτινο το φεγγαράκι", artist: "Νάνα Μούσχουρη", year: 1961, tracks: 14 },
];

export function SamplePage() {
  return (
    <>
      <header className="brand-header spread">
        <div>
          <h1>Klangfach</h1>
          <p className="quiet">DIZ-3.0.0-R1-ID70F</p>
        </div>
        <button type="button" className="flat">
          Zur Startauswahl
        </button>
      </header>
      <main className="page">
        <Notices />
        <section className="card">
          <div className="row spread">
            <h2>Sammlung</h2>
            <span className="badge">3 Medien</span>
            <button type="button" className="icon" aria-label="Favoriten" aria-pressed="true">
              <Heart aria-hidden />
            </button>
          </div>
          <div className="tabs" role="tablist">
            <button type="button" role="tab" aria-selected="true">
              Überblick
            </button>
            <button type="button" role="tab" aria-selected="false">
              Interpreten
            </button>
            <button type="button" role="tab" aria-selected="false">
              Fächer
            </button>
          </div>
          <Rows />
          <div className="row">
            <button type="button" className="primary">
              <Plus aria-hidden />
              Medium hinzufügen
            </button>
            <button type="button">
              <Pencil aria-hidden />
              Bearbeiten
            </button>
            <button type="button" className="danger">
              <Trash2 aria-hidden />
              Löschen
            </button>
            <button type="button" className="sign">
              <ArrowLeft aria-hidden />
              <span>Zurück</span>
            </button>
            <button type="button" disabled>
              Gesperrt
            </button>
            <a href="#more">Mehr erfahren</a>
          </div>
        </section>
        <PlacedMedia />
        <Fields />
        <section className="card">
          <h2>Wird geladen</h2>
          <progress max={100} value={42} aria-label="Fortschritt" />
          <progress aria-label="Unbestimmter Fortschritt" />
          <div className="row">
            <span className="spinner" />
            <span className="quiet">Deine Sammlung wird geladen …</span>
          </div>
        </section>
        <section className="card empty">
          <Disc3 aria-hidden />
          <h2>Noch keine Medien</h2>
          <p>Nimm das erste Medium auf, oder übernimm eine vorhandene Liste.</p>
          <button type="button" className="primary">
            Medium hinzufügen
          </button>
        </section>
      </main>
    </>
  );
}

function Notices() {
  return (
    <div className="stack">
      <p className="notice">
        <Info aria-hidden />
        <span>Ein neuer Programmstand liegt bereit.</span>
      </p>
      <div className="notice good">
        <CircleCheck aria-hidden />
        <p>Sicherung erstellt</p>
        <button type="button" className="icon" aria-label="Schließen">
          <X aria-hidden />
        </button>
      </div>
      <p className="notice warning">
        <TriangleAlert aria-hidden />
        <span>Änderungen noch nicht gesichert</span>
      </p>
      <p className="notice danger">
        <CircleAlert aria-hidden />
        <span>Die Einstellungen konnten nicht gespeichert werden.</span>
      </p>
    </div>
  );
}

function Rows() {
  return (
    <ul className="list">
      {RECORDS.map((record, index) => (
        <li key={record.title}>
          <button type="button" className="list-row" aria-current={index === 1 ? "true" : undefined}>
            <span>
              <strong>{record.title}</strong>
              <span className="quiet">{record.artist}</span>
            </span>
            <span className="quiet number">{record.tracks} Titel</span>
            <span className="number">{record.year}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}

function PlacedMedia() {
  return (
    <section>
      <header className="table-head">
        <h2>{RECORDS.length} Medien</h2>
        <button type="button" className="flat">
          <Plus aria-hidden />
          Hinzufügen
        </button>
        <div className="table-columns" aria-hidden>
          <span>Fach</span>
          <span>Nummer</span>
        </div>
      </header>
      <ul className="list">
        {RECORDS.map((record) => (
          <li key={record.title} className="table-row">
            <Disc3 className="table-cover" aria-hidden />
            <span className="table-text">
              <strong>{record.title}</strong>
              <span className="table-more">{record.artist}</span>
              <span className="table-kind">
                LP
                <span className="quiet">{record.year}</span>
              </span>
            </span>
            <span className="place">
              <span>
                <span className="quiet">Fach</span>
                <strong>Regal 1</strong>
              </span>
              <span>
                <span className="quiet">Nummer</span>
                <strong>{record.tracks}</strong>
              </span>
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}

function Fields() {
  return (
    <section className="card">
      <h2>Angaben</h2>
      <label className="field">
        Titel
        <input defaultValue="Abendlicht" />
      </label>
      <label className="field">
        Interpret
        <input placeholder="Name oder Gruppe" />
        <span className="quiet">So, wie er auf dem Rücken steht.</span>
      </label>
      <label className="field">
        Jahr
        <input defaultValue="19x4" aria-invalid="true" />
        <span className="fault">Bitte vier Ziffern eingeben.</span>
      </label>
      <label className="field">
        Art
        <select defaultValue="lp">
          <option value="lp">Schallplatte</option>
          <option value="cd">CD</option>
        </select>
      </label>
      <label className="field">
        Notizen
        <textarea defaultValue="Geschenk von Anna" />
      </label>
      <div className="row">
        <label className="choice">
          <input type="checkbox" defaultChecked /> Mit Hülle
        </label>
        <label className="choice">
          <input type="checkbox" /> Sampler
        </label>
        <label className="choice">
          <input type="radio" name="side" defaultChecked /> Seite A
        </label>
        <label className="choice">
          <input type="radio" name="side" /> Seite B
        </label>
      </div>
      <div className="segments">
        <button type="button" aria-pressed="true">
          Liste
        </button>
        <button type="button" aria-pressed="false">
          Raster
        </button>
      </div>
      <label className="field">
        Lautstärke
        <input type="range" defaultValue={60} />
      </label>
    </section>
  );
}
