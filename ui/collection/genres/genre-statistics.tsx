import { GenreBrowser, type GenreBrowserProps } from "./genre-browser";

export function GenreStatistics(props: GenreBrowserProps) {
  const { tr } = props;
  return (
    <section className="card">
      <h2>{tr("Genres und Stilrichtungen")}</h2>
      <p className="quiet">
        {tr(
          "Ein Album kann mehreren Sparten, Genres und Stilen angehören. Jede Gruppe zählt ein Album höchstens einmal; die Summe kann die Zahl der Alben übersteigen.",
        )}
      </p>
      <GenreBrowser {...props} />
    </section>
  );
}
